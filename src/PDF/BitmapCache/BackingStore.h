#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Common/Exception.h"

struct MDB_env;
struct MDB_txn;

namespace vnx::PDF {

/// Its error code is LMDB's or the system's.
class VNX_API LMDB_Exception : public Common::Exception {
public:
    using Exception::Exception;
    const char* GetTypeName() const override { return "LMDB_Exception"; }
};

/// A store on disk that all processes of a user share: records under text keys, and items that make room for new ones,
/// the one unused for longest first. A process has one, and its users take turns by a lock of their own.
class BackingStore {
    /// Programs that share the store wait here for each other. The system ends the turn of one that is killed; LMDB's
    /// own lock can then keep the others waiting for ever.
    class Turn {
    public:
        explicit Turn(const BackingStore& store);
        ~Turn();
        Turn(const Turn&) = delete;
        Turn& operator=(const Turn&) = delete;

    private:
        void Lock(short type);

        int m_file;
    };

public:
    /// Excludes all other processes while it lives. Without `Commit` nothing of it is stored.
    class Transaction {
    public:
        explicit Transaction(BackingStore& store, bool only_reads = false);
        ~Transaction();
        Transaction(const Transaction&) = delete;
        Transaction& operator=(const Transaction&) = delete;

        void Commit();

    private:
        friend class BackingStore;

        BackingStore& m_store;
        std::optional<Turn> m_turn;  ///< Ends after the transaction.
        MDB_txn* mp_txn = nullptr;
    };

    struct Item {
        std::string data;
        std::string metadata;
    };

    /// It takes no more than `max_size`, nor than that fraction of the disk's free space; these count only when it
    /// isn't open yet.
    static std::shared_ptr<BackingStore> GetInstance(uint64_t max_size, double fraction);
    /// Deletes the store, now or when it is next opened. Whoever still holds it finds it closed.
    static void Clear();
    ~BackingStore();

    bool IsOpen() const { return mp_env != nullptr; }
    uint64_t GetMapSize() const { return m_map_size; }
    /// Whether so many more bytes would fill it beyond four fifths.
    bool IsSpaceShort(uint64_t size);

    void Put(Transaction& txn, const std::string& key, std::string_view value);
    std::optional<std::string> Get(Transaction& txn, const std::string& key);
    /// False when there was no such record.
    bool Delete(Transaction& txn, const std::string& key);

    /// Returns the items that had to go for it.
    std::vector<uint64_t> PutItem(Transaction& txn, uint64_t id, const Item& item);
    /// Counts as a use, which is written down with the next change of an item.
    std::optional<Item> GetItem(Transaction& txn, uint64_t id);
    /// It need not be there.
    void RemoveItem(Transaction& txn, uint64_t id);
    /// The one unused for longest comes first.
    std::vector<uint64_t> ListItems(Transaction& txn);

private:
    BackingStore(uint64_t max_size, double fraction);

    void Open(uint64_t max_size, double fraction);
    int OpenEnvironment();
    int GetFile() const;
    uint64_t GetUsedSize() const;
    bool IsCutOff() const;
    void Close();
    void CloseAndDelete();
    bool HasCurrentVersion();
    uint64_t GetFreeBytes();
    uint64_t DeleteParts(Transaction& txn, uint64_t id);
    void WriteList(Transaction& txn, const std::vector<uint64_t>& ids);

    MDB_env* mp_env = nullptr;
    unsigned m_database = 0;
    std::string m_folder;
    uint64_t m_map_size = 0;
    std::vector<uint64_t> m_used;  ///< Read since the list was last written; the latest last.
};

}  // namespace vnx::PDF
