namespace gelvane.SDF {

public partial class Obj {
    /// Stores a reference to an indirect object, and a copy of a direct one. An object of an `ObjSet` then shows what is
    /// stored; any other stays where it is.
    public Obj Put(string key, Obj obj) {
        var stored = Store(key, obj);
        if (obj.mp_keep_alive is ObjSet) {
            obj.m_ref = stored.m_ref;
            obj.mp_keep_alive = stored.mp_keep_alive;
        }
        return obj;
    }

    /// Null changes nothing.
    public Obj PutString(string key, byte[] value) { return value == null ? null : StoreBytes(key, value); }
}

public partial class NameTree {
    public NameTree(NameTree other) { Set(other); }
}

public partial class NumberTree {
    public NumberTree(NumberTree other) { Set(other); }
}

/// Owns objects that belong to no document, such as options.
public partial class ObjSet {
    void Start() { mp_keep_alive = this; }
}

}
