using gelvane.Common;
using gelvane.SDF;

namespace gelvane.PDF {

/// Settings as a dictionary. What was never set is left to those who read it.
public abstract class OptionRecord {
    internal readonly ObjSet m_objset = new ObjSet();
    internal readonly Obj m_obj;

    internal OptionRecord() { m_obj = m_objset.CreateDict(); }

    internal static Obj Of(OptionRecord options) { return NativeObject.Require(options).m_obj; }

    internal void Put(string key, bool value) { m_obj.PutBool(key, value); }
    internal void Put(string key, double value) { m_obj.PutNumber(key, value); }
    internal void Put(string key, string name) { m_obj.PutName(key, name ?? ""); }
    /// A value without a name changes nothing.
    internal void PutChoice(string key, int value, params string[] names) {
        if (value >= 0 && value < names.Length)
            Put(key, names[value]);
    }
}

/// What a viewer sends along when it opens a document from the web.
public class HTTPRequestOptions : OptionRecord {
    public void AddHeader(string header, string val) { m_obj.PutText(header, val); }
}

}
