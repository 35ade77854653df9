using System;
using gelvane.Common;

namespace gelvane.Filters {

/// Delivers the bytes of a stream or file. One thread uses it at a time.
public partial class Filter {
    Filter mp_attached, mp_head;  // the next one of the chain, and the one that this is attached to

    /// This filter reads from or writes to the other, which stays its owner's.
    public void AttachFilter(Filter attach_filter) {
        if (attach_filter == null)
            return;
        for (var filter = attach_filter; filter != null; filter = filter.mp_attached)
            if (filter == this || attach_filter.mp_head != null)
                throw new CorvixException("The filter is already attached.");
        Attach(attach_filter);
        Link(attach_filter);
    }
    public Filter ReleaseAttachedFilter() {
        var released = mp_attached;
        if (released == null)
            return null;
        Attach(null);
        released.mp_head = mp_attached = null;
        return released;
    }
    public Filter GetAttachedFilter() { return mp_attached; }
    /// The last one of the chain.
    public Filter GetSourceFilter() { return mp_attached == null ? null : mp_attached.GetSourceFilter() ?? mp_attached; }

    /// The bytes at hand, `Size` of them, until the next call.
    public IntPtr Begin() { return new IntPtr(GetWindow()); }

    internal void Link(Filter attached) {
        mp_attached = attached;
        if (attached != null)
            attached.mp_head = this;
    }

    /// Takes over what the other one shows.
    internal Filter(Filter other) : this(other.m_ref, other.mp_keep_alive) {
        other.m_ref = new Ref();
    }

    void Start() { mp_keep_alive = this; }
}

public class MappedFile : Filter {
    public MappedFile(string filename) : base(filename) {}

    public long FileSize() { return GetFileSize(); }
    public void Close() { Dispose(); }
}

/// Bytes in memory: a buffer that grows while it is written, and is read back after `SetAsInputFilter`.
public class MemoryFilter : Filter {
    public MemoryFilter(int buf_sz, bool is_input) : base(buf_sz, is_input) {}

    /// A copy of all that was written.
    public byte[] GetBuffer() { return GetWritten(); }
    public void SetAsInputFilter() { StartReading(); }
    public void Reset() { StartAgain(); }
}

/// Writes to another filter, which stays its owner's.
public class ASCII85Encode : Filter {
    public ASCII85Encode(Filter input_filter, int line_width = 72, int buf_sz = 256) : base(input_filter, line_width, buf_sz) {
        Link(input_filter);
    }
}

/// Writes to another filter, which stays its owner's.
public class FlateEncode : Filter {
    public FlateEncode(Filter input_filter, int compression_level = -1, int buf_sz = 256)
        : base(compression_level, buf_sz, input_filter) {
        Link(input_filter);
    }
}

/// Writes to a filter, which stays its owner's. End with `FlushAll`.
public partial class FilterWriter {
    public FilterWriter(Filter output_filter) : this() { AttachFilter(output_filter); }

    public void AttachFilter(Filter filter) {
        Attach(filter);
        mp_keep_alive = filter;
    }

    public Filter GetAttachedFilter() { return mp_keep_alive == null ? null : ((Filter)mp_keep_alive).GetAttachedFilter(); }
    /// All that the reader has left.
    public void WriteFilter(FilterReader reader) {
        var block = new byte[65536];
        for (int size; (size = NativeObject.Require(reader).Read(block)) > 0;) {
            Array.Resize(ref block, size);
            Write(block);
        }
    }
    public int WriteBuffer(byte[] buf) { return buf == null ? 0 : Write(buf); }
    void Start() {}
}

/// Reads from a filter, which stays its owner's.
public partial class FilterReader {
    public FilterReader(Filter input_filter) : this() { AttachFilter(input_filter); }

    public void AttachFilter(Filter filter) {
        Attach(filter);
        mp_keep_alive = filter;
    }

    public Filter GetAttachedFilter() { return mp_keep_alive == null ? null : ((Filter)mp_keep_alive).GetAttachedFilter(); }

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
