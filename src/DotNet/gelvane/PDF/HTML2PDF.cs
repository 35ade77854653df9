namespace gelvane.PDF {

/// Makes PDF pages of web pages, with a program that lies beside the library, `html2pdf`. What was never set is left to it.
public partial class HTML2PDF {
    void Start() {}

    public partial class Proxy {
        void Start() {}
    }

    public partial class WebPageSettings {
        void Start() {}
    }

    public partial class TOCSettings {
        void Start() {}
    }
}

}
