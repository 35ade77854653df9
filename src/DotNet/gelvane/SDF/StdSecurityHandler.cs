namespace gelvane.SDF {

/// Passwords and permissions for any number of documents.
public partial class StdSecurityHandler {
    void Start() {}
}

}

namespace gelvane.PDF {

public partial class PDFDoc {
    /// The document takes a copy, and is encrypted when it is saved. Null leaves it open to all.
    public void SetSecurityHandler(SDF.StdSecurityHandler handler) {
        if (handler == null)
            RemoveSecurity();
        else
            handler.Protect(this);
    }
}

}
