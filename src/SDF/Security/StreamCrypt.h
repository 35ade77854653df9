#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <unordered_set>

#include "SDF/Obj.h"
#include "SDF/Security/SecurityHandler.h"

// Not all streams of an encrypted file have the same cipher: their dictionaries tell which.
namespace vnx::SDF {

class DocImpl;

/// The name of the crypt filter that the stream's /Filter begins with, if it does.
std::optional<std::string_view> FindCryptFilterName(const Obj& stream);

/// Whether it does, and that filter is one of the file's own, with a cipher.
bool NamesCipher(const Obj& stream);

/// Does the data of `stream` stand unencrypted in a file that `handler` guards? So it is with cross-reference
/// streams, with the identity crypt filter, and with metadata if the handler says so.
bool IsStoredInClear(const Obj& stream, const SecurityHandler& handler);

/// The dictionary of metadata that stand unencrypted, with the filter that says so: some readers go by nothing else.
/// Null for a stream that needs none.
ObjPtr AddIdentityFilter(const Obj& stream);

/// `data`, that of `stream`, through the cipher that is due, or through none.
std::unique_ptr<Filters::Filter> EncryptStreamData(SecurityHandler& handler, const Obj& stream,
                                                   std::unique_ptr<Filters::Filter> data, uint32_t obj_num,
                                                   uint16_t gen_num);
std::unique_ptr<Filters::Filter> DecryptStreamData(SecurityHandler& handler, const Obj& stream,
                                                   std::unique_ptr<Filters::Filter> data, uint32_t obj_num,
                                                   uint16_t gen_num);

/// What decrypts the stored data of `stream`, whatever becomes of that and its document. Null if they aren't encrypted.
using Decrypter = std::function<std::unique_ptr<Filters::Filter>(std::unique_ptr<Filters::Filter> stored)>;
Decrypter MakeDecrypter(const SecurityHandler& handler, const Obj& stream, uint32_t obj_num, uint16_t gen_num);

/// New data for a stream, compressed if the old was. A crypt filter stays: readers go by it.
void ReplaceStreamData(Obj& stream, std::span<const uint8_t> data);

/// Before the entries change that tell how the stored data is encrypted: keeps it readable.
void HoldDecrypted(Obj& stream);

/// Makes a stream one that is encrypted like any other.
void RemoveCryptFilters(Obj& stream);

/// Gives new attachments the crypt filter that their file has for them. They name it: other readers go by that.
/// Does nothing without one.
void EncryptNewAttachments(DocImpl& doc, std::string_view filter);

/// The streams that /Metadata entries name, as far as the objects with those entries are loaded.
std::unordered_set<const Obj*> FindMetadata(DocImpl& doc);

}  // namespace vnx::SDF
