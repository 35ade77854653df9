using System;
using gelvane.Common;
using gelvane.PDF;
using gelvane.SDF;

namespace gelvane.FDF {

/// Form data: the values of a form's fields, and annotations, apart from the PDF document they belong to.
public partial class FDFDoc {
    /// The document copies the bytes.
    public FDFDoc(byte[] buf, int buf_size) : this(PDFDoc.Cut(buf, buf_size)) {}

    /// Takes over what `CreateFromXFDF` gave.
    public FDFDoc(SDFDoc sdfdoc) {
        var owner = Require(sdfdoc).mp_keep_alive as FDFDoc;
        if (owner == null || !owner.m_is_source)
            throw new CorvixException("Corvix Exception: Doc is owned by another FDFDoc");
        m_ref = owner.m_ref;
        owner.m_ref = new Ref();
        GC.SuppressFinalize(owner);
        sdfdoc.mp_keep_alive = this;
        Start();
    }

    bool m_is_source;  // nobody but its SDFDoc knows it yet

    /// Reads XFDF for `new FDFDoc(SDFDoc)`: the text itself, which begins with an angle bracket, or the path of a file. A
    /// host that passes on what strangers send must check that: the path of any file would have that file read, and
    /// delivered. Links aren't read, though `SaveAsXFDF` writes them.
    public static SDFDoc CreateFromXFDF(string xfdf) { return new FDFDoc(xfdf, true) {m_is_source = true}.GetSDFDoc(); }

    public void Close() { Dispose(); }

    public FDFField FieldCreate(string field_name, int type) { return Create(field_name, (Field.Type)type, (Obj)null); }
    public FDFField FieldCreate(string field_name, int type, Obj field_value) {
        return Create(field_name, (Field.Type)type, field_value);
    }
    public FDFField FieldCreate(string field_name, int type, string field_value) {
        return Create(field_name, (Field.Type)type, field_value);
    }

    void Start() { mp_keep_alive = this; }
}

public partial class FDFField {
    public FDFField(FDFField other) { Set(other); }
}

}

namespace gelvane.PDF {

public partial class PDFDoc {
    public FDF.FDFDoc FDFExtract(ExtractFlag flag = ExtractFlag.e_forms_only) { return new FDF.FDFDoc(this, flag); }
    public void FDFMerge(FDF.FDFDoc fdf_doc) { Require(fdf_doc).MergeInto(this); }
}

}
