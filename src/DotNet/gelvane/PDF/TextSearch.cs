namespace gelvane.PDF {

public partial class TextSearch {
    void Start() {}

    /// Sets the page and the texts only when something was found, and then adds the hit to what `hlts` holds already:
    /// `Clear` it before each call to get this hit alone.
    public ResultCode Run(ref int page_num, ref string result_str, ref string ambient_str, Highlights hlts) {
        lock (this) {
            var page = 0;
            var result = (ResultCode)Continue(ref page, hlts);
            if (result != ResultCode.e_found)
                return result;
            page_num = page;
            result_str = GetFound();
            if ((GetMode() & (int)SearchMode.e_ambient_string) != 0)
                ambient_str = GetAmbient();
            return result;
        }
    }
}

/// Places on the pages of a document, such as the hits of a search. They outlive the document.
public partial class Highlights {
    void Start() {}
}

}
