using System;
using gelvane.Common;

namespace gelvane.Filters {

/// Delivers the bytes of a stream or file. One thread uses it at a time.
public partial class Filter {
    void Start() { mp_keep_alive = this; }
}

public class MappedFile : Filter {
    public MappedFile(string filename) : base(filename) {}

    public long FileSize() { return GetFileSize(); }
    public void Close() { Dispose(); }
}

/// Reads from a filter, which stays its owner's.
public partial class FilterReader {
    public FilterReader(Filter input_filter) : this() { AttachFilter(input_filter); }

    public void AttachFilter(Filter filter) {
        Attach(filter);
        mp_keep_alive = filter;
    }

    /// Less than the array takes only at the end of the data.
    public int Read(byte[] buf) {
        if (buf == null)
            return 0;
        var bytes = Read(buf.Length);
        Buffer.BlockCopy(bytes, 0, buf, 0, bytes.Length);
        return bytes.Length;
    }

    void Start() {}
}

}
