// Objects, trees and form data.

using System;
using System.IO;
using System.Text;
using System.Xml;
using gelvane;
using gelvane.Common;
using gelvane.FDF;
using gelvane.Filters;
using gelvane.PDF;
using gelvane.SDF;
using static Faults;

static class Objects {
    static void Store(PDFDoc doc) {
        var set = new ObjSet();
        var made = set.CreateDict();
        made.PutText("T", "Grüße");
        var root = doc.GetRoot();
        Expect(ReferenceEquals(root.Put("Made", made), made), "what is put comes back");
        var options = set.CreateDict();
        var old = options.PutName("A", "old");
        options.PutName("A", "new");
        options.Erase("A");
        Expect(old.GetName() == "old", "an object that options lost is still there");
        set.Dispose();
        made.PutNumber("N", 1);
        Expect(root.FindObj("Made").FindObj("N").GetNumber() == 1, "it shows what is stored");
        Expect(root.FindObj("Made").FindObj("T").GetAsPDFText() == "Grüße", "the document has a copy");
        Expect(!root.Find("Nothing").HasNext() && root.Find("Made").Key().GetName() == "Made", "keys are found");
        Expect(root.Rename("Made", "Done") && root.FindObj("Made") == null, "a key gets another name");

        var list = root.PutArray("List");
        list.PushBackNumber(2);
        list.InsertName(0, "First");
        list.PushBackString(new byte[] {0, 255});
        Expect(list.Size() == 3 && list.GetAt(0).GetName() == "First" && list.GetAt(2).GetBuffer()[1] == 255,
               "an array keeps its order");
        Expect(list.GetDoc().GetTrailer() != null, "an object knows its document");
    }

    /// Without a PDFDoc around them.
    static void OpenObjects(PDFDoc doc) {
        var file = doc.Save(0);
        var objects = new SDFDoc(file, file.Length);
        objects.GetTrailer().FindObj("Root").PutText("Note", "Grüße");
        var stream = objects.CreateIndirectStream(new byte[0]);
        stream.SetStreamData(new byte[100], new FlateEncode(null));
        Expect(stream.GetRawStreamLength() < 50, "stream data is encoded");
        var saved = objects.Save(0, "%PDF-1.4");
        Expect(Encoding.ASCII.GetString(saved, 0, 8) == "%PDF-1.4" && objects.GetHeader() == "%PDF-1.4", "the header is the program's");

        var pages = new PDFDoc(objects);
        ExpectFailure(() => new PDFDoc(objects), "a second owner of the same objects");
        ExpectFailure(() => new PDFDoc(doc.GetSDFDoc()), "a second owner of a document");
        objects.Close();
        Expect(pages.GetPageCount() == 1 && pages.GetRoot().FindObj("Note").GetAsPDFText() == "Grüße", "a PDFDoc takes objects over");

        var own = new SDFDoc();
        var made = own.CreateIndirectName("Made");
        own.Close();
        ExpectFailure(() => made.GetName(), "an object of closed objects");
    }

    static void LookUp(PDFDoc doc) {
        var tree = NameTree.Create(doc, "Dests");
        foreach (var name in new[] {"b", "a"})
            tree.Put(Encoding.ASCII.GetBytes(name), doc.GetRoot().PutName("Value", name));
        var names = "";
        for (var place = tree.GetIterator(); place.HasNext(); place.Next())
            names += place.Value().GetName();
        Expect(names == "ab", "names are sorted: " + names);
        var first = tree.GetIterator();
        var second = tree.GetIterator();
        Expect(first == second && first != null, "iterators at one place are equal");
        second.Next();
        Expect(first != second && !first.Equals(null), "others aren't");
        first.Set(second);
        second.Next();
        Expect(first.Value().GetName() == "b" && !second.HasNext(), "a copy of an iterator stays where it is");
        tree.Erase(tree.GetIterator(Encoding.ASCII.GetBytes("a")));
        Expect(tree.GetValue(Encoding.ASCII.GetBytes("a")) == null, "an erased name is gone");
        Expect(new NameTree(tree).IsValid() && doc.GetRoot().Find("Pages") == doc.GetRoot().Find("Pages"), "places in a dictionary are equal, too");
        var label = PageLabel.Create(doc.GetSDFDoc(), PageLabel.Style.e_roman_uppercase, "A-");
        Expect(new PageLabel(label.GetSDFObj()).GetPrefix() == "A-", "a label is made of its dictionary");
    }

    static void ReadStreams(PDFDoc doc) {
        var stream = doc.GetSDFDoc().CreateIndirectStream(Encoding.ASCII.GetBytes("abcdef"));
        var source = stream.GetDecodedStream();
        var reader = new FilterReader(source);
        var bytes = new byte[4];
        Expect(reader.Get() == 'a' && reader.Read(bytes) == 4 && bytes[3] == 'e', "bytes come one by one and in blocks");
        Expect(reader.Read(bytes) == 1 && reader.Get() == -1 && reader.Read(null) == 0, "the end is told");
        source.Dispose();
        ExpectFailure(() => reader.Get(), "a reader of a filter that is gone");
        var second = new FilterReader(stream.GetDecodedStream());
        doc.Dispose();
        ExpectFailure(() => second.Get(), "a stream of a disposed document");
    }

    static void WriteFilters(PDFDoc doc) {
        var memory = new MemoryFilter(16, false);
        var encoder = new ASCII85Encode(memory);
        var writer = new FilterWriter(encoder);
        writer.WriteString("Man ");
        writer.FlushAll();
        Expect(Encoding.ASCII.GetString(memory.GetBuffer()).Trim() == "9jqo^~>",
               "text as ASCII: " + Encoding.ASCII.GetString(memory.GetBuffer()));
        ExpectFailure(() => new MemoryFilter(0, false).AttachFilter(memory), "a filter that is attached already");
        Expect(encoder.ReleaseAttachedFilter() == memory && encoder.GetAttachedFilter() == null, "filters are detached");
        memory.SetAsInputFilter();
        Expect(new FilterReader(memory).Get() == '9', "what was written is read");

        memory.Reset();
        var stream = doc.CreateIndirectStream(new FilterReader(memory), new FlateEncode(null));
        Expect(stream.FindObj("Filter").GetName() == "FlateDecode", "streams take encoders");
        Expect(new FilterReader(stream.GetDecodedStream()).Get() == '9', "and are decoded");
        ExpectFailure(() => stream.GetDecodedStream().AttachFilter(new MemoryFilter(9, true)), "a decoder's other source");

        var chained = doc.CreateIndirectStream(new byte[20000], new ASCII85Encode(new FlateEncode(null)));
        var names = chained.FindObj("Filter");
        Expect(names.Size() == 2 && names.GetAt(0).GetName() == "FlateDecode" && chained.GetRawStreamLength() < 100,
               "chains of encoders are used whole: " + chained.GetRawStreamLength());
        chained.SetStreamData(new byte[20000], new FlateEncode(null, 0));
        Expect(chained.GetRawStreamLength() > 20000, "with their settings");

        var shared = new MemoryFilter(16, false);
        FilterWriter first = new FilterWriter(shared), second = new FilterWriter(shared);
        first.WriteString("a");
        second.WriteString(new string('b', 5000));  // the filter moves its bytes as it grows
        first.WriteString("c");
        Expect(shared.GetBuffer().Length == 5002 && shared.GetBuffer()[5001] == 'c', "writers take turns");

        var gone = new MemoryFilter(16, false);
        writer = new FilterWriter(new FlateEncode(gone));
        writer.WriteString("text");
        gone.Dispose();
        ExpectFailure(() => writer.FlushAll(), "an encoder whose output is gone");
    }

    static void Protect(PDFDoc doc) {
        const string password = "Grü\0ße";  // those that programs make may hold anything
        foreach (StdSecurityHandler.AlgorithmType type in Enum.GetValues(typeof(StdSecurityHandler.AlgorithmType))) {
            byte[] file;
            using (var handler = new StdSecurityHandler(type)) {
                handler.ChangeUserPassword(password);
                handler.SetPermission(SecurityHandler.Permission.e_print, false);
                doc.SetSecurityHandler(handler);
                file = doc.Save(SDFDoc.SaveOptions.e_remove_unused);
            }
            using (var locked = new PDFDoc(file, file.Length)) {
                Expect(!locked.InitStdSecurityHandler("Grusse"), type + ": a wrong password");
                Expect(locked.InitStdSecurityHandler(password) && locked.GetPageCount() == 1, type + ": the right one");
                var copy = new StdSecurityHandler(locked.GetSecurityHandler());
                Expect(copy.GetUserPassword() == password && copy.IsUserPasswordRequired(), type + ": the document's handler is read");
                copy.ChangeUserPassword("new");
                copy.ChangeUserPassword(null);  // changes nothing
                copy.ChangeMasterPassword("newer");
                locked.SetSecurityHandler(new StdSecurityHandler(copy));
                file = locked.Save(SDFDoc.SaveOptions.e_remove_unused);
            }
            using (var changed = new PDFDoc(file, file.Length)) {
                Expect(!changed.InitStdSecurityHandler(password) && changed.InitStdSecurityHandler("new"), type + ": a new password");
                Expect(!changed.GetSecurityHandler().GetPermission(SecurityHandler.Permission.e_print), type + ": the old permissions");
            }
        }
        doc.SetSecurityHandler(null);
        var open = doc.Save(SDFDoc.SaveOptions.e_remove_unused);
        using (var copy = new PDFDoc(open, open.Length))
            Expect(!copy.IsEncrypted(), "protection can be taken away");
    }

    static void MultiplyMatrices(PDFDoc doc) {
        var m = new Matrix2D(2, 0, 0, 3, 10, 20);
        double x = 1, y = 1;
        var both = m * Matrix2D.RotationMatrix(Math.PI / 2);
        both.Mult(ref x, ref y);
        Expect(Math.Round(x) == 12 && Math.Round(y) == 17, "the right matrix comes first: " + x + ", " + y);
        m.Inverse().Mult(ref x, ref y);
        Expect(Math.Round(x) == 1 && Math.Round(y) == -1, "the inverse leads back: " + x + ", " + y);
        Expect(m != null && new Matrix2D() == Matrix2D.IdentityMatrix(), "matrices compare by value");
    }

    static void MeasureRectangles(PDFDoc doc) {
        var array = doc.CreateIndirectArray();
        foreach (var number in new double[] {90, 80, 10, 20})
            array.PushBackNumber(number);
        var rect = new Rect(array);
        Expect(rect.Contains(90, 20) && !rect.Contains(91, 20), "any two corners make a rectangle");
        rect.Inflate(5);
        rect.Update();
        Expect(array.GetAt(0).GetNumber() == 5 && array.GetAt(3).GetNumber() == 85, "it grows to all sides");
        Expect(!rect.IntersectRect(rect, new Rect(95, 0, 99, 99)) && rect.x2 == 0, "rectangles that only touch have nothing in common");
        var place = new Rect(1, 2, 3, 4);
        place.Update(array);
        place.x1 = 0;
        place.Update();
        Expect(array.GetAt(0).GetNumber() == 0, "a rectangle stays with its array");
    }

    static void ExchangeFormData(PDFDoc doc) {
        doc.FieldCreate("name", Field.Type.e_text, "Ann", "");
        var data = doc.FDFExtract();
        Expect(data.GetField("name").GetValue().GetAsPDFText() == "Ann", "the data has the value");
        Expect(data.GetField("nobody") == null && !data.GetFieldIterator("nobody").HasNext(), "a missing field is null");
        Expect(data.GetFieldIterator() == data.GetFieldIterator("name"), "iterators at one field are equal");
        var made = new FDFField(data.GetField("name").GetSDFObj(), data.GetFDF());
        made.Set(new FDFField(made));
        Expect(made.GetName() == "name" && made.GetValue().GetAsPDFText() == "Ann", "a field is made of its dictionary");
        var file = new MemoryFilter(16, false);
        new FilterWriter(file).WriteString("%FDF-1.2\n1 0 obj<</FDF<</Fields[<</T(a)/V(b)>>]>>>>endobj\ntrailer<</Root 1 0 R>>\n%%EOF");
        file.SetAsInputFilter();
        Expect(new FDFDoc(file).GetField("a").GetValue().GetAsPDFText() == "b", "form data comes from a filter");

        var xfdf = data.SaveAsXFDF().Replace("Ann", "Jürgen");

        var objects = FDFDoc.CreateFromXFDF(xfdf);
        var changed = new FDFDoc(objects);
        ExpectFailure(() => new FDFDoc(objects), "a second owner of the same form data");
        var field = changed.GetFieldIterator().Current();
        GC.Collect();
        GC.WaitForPendingFinalizers();
        Expect(field.GetName() == "name", "a field keeps its document");
        doc.FDFMerge(changed);
        Expect(doc.GetField("name").GetValueAsString() == "Jürgen", "the form takes the data");
        changed.Close();
        ExpectFailure(() => field.GetName(), "a field of closed form data");
        ExpectFailure(() => objects.GetTrailer(), "objects of closed form data");
    }

    /// For IDEs.
    static void ReadComments(PDFDoc doc) {
        var comments = new XmlDocument();
        comments.Load(Path.Combine(AppDomain.CurrentDomain.BaseDirectory, "gelvane.xml"));
        foreach (var member in new[] {"T:gelvane.PDF.PDFDoc", "M:gelvane.PDF.Page.GetRotation",
                                       "M:gelvane.PDF.PDFDoc.PageRemove(gelvane.PDF.PageIterator)",
                                       "F:gelvane.SDF.SDFDoc.SaveOptions.e_incremental",
                                       "M:gelvane.PDF.TextExtractor.Word.GetCurrentNum",
                                       "M:gelvane.PDF.PDFViewCtrl.GetCurrentPage",
                                       "M:gelvane.PDF.Struct.STree.#ctor(gelvane.PDF.PDFDoc)",
                                       "M:gelvane.PDF.Convert.ToSvg(gelvane.PDF.PDFDoc,System.String)"})
            Expect(comments.SelectSingleNode("//member[@name='" + member + "']/summary") != null,
                   "the comment of " + member);
        var set_text = comments.SelectSingleNode("//member[@name='M:gelvane.PDF.Field.SetValue(System.String)']/summary");
        Expect(set_text.InnerText.Contains("Choices"), "the comment of the right overload");
    }

    static void TellDamage(PDFDoc doc) {
        Expect(doc.GetSDFDoc().GetDamageNotes().Length == 0, "a sound document has no damage");
        var file = doc.GetSDFDoc().Save(0, null);
        using (var half = new PDFDoc(file, file.Length - 30)) {
            var notes = half.GetSDFDoc().GetDamageNotes();
            Expect(notes.Length == 1 && notes[0].Contains("rebuilt"), "damage is told");
        }
    }

    static int Main(string[] args) {
        Corvix.Initialize();
        foreach (var test in new Action<PDFDoc>[] {Store, OpenObjects, LookUp, ReadStreams, WriteFilters, Protect, MultiplyMatrices, MeasureRectangles, ExchangeFormData, ReadComments, TellDamage}) {
            try {
                using (var doc = new PDFDoc(args[0]))
                    test(doc);
            } catch (Exception error) {
                Expect(false, test.Method.Name + ": " + error);
            }
        }
        return Faults.Count;
    }
}
