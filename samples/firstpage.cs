// Prints the text of a document's first page, draws the page, and saves the document.

using System;
using System.Text;
using gelvane;
using gelvane.Common;
using gelvane.PDF;
using gelvane.SDF;

static class FirstPage {
    static int Main(string[] arguments) {
        if (arguments.Length != 3) {
            Console.Error.WriteLine("usage: mono firstpage.exe FILE.pdf OUT.png OUT.pdf");
            return 2;
        }
        Console.OutputEncoding = new UTF8Encoding(false);
        try {
            Corvix.Initialize();
            using (var doc = new PDFDoc(arguments[0])) {
                if (!doc.InitStdSecurityHandler(""))
                    throw new CorvixException("The document needs a password");
                var page = doc.GetPage(1);
                if (page == null)
                    throw new CorvixException("The document has no pages");

                using (var extractor = new TextExtractor()) {
                    extractor.Begin(page);
                    Console.Write(extractor.GetAsText());
                }
                using (var draw = new PDFDraw(92))
                    draw.Export(page, arguments[1]);
                doc.Save(arguments[2], SDFDoc.SaveOptions.e_remove_unused);
            }
            return 0;
        } catch (CorvixException error) {
            Console.Error.WriteLine("firstpage: " + error.GetMessage());
            return 1;
        }
    }
}
