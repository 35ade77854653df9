#pragma once

#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Filters/FilterReader.h"

struct XML_ParserStruct;

namespace vnx::XML {

/// Walks through XML one element at a time, without building a tree. To visit the children of the element just
/// found, raise the target depth by one; when Advance returns false, lower it again to go on with its siblings.
///
/// A name in a namespace is reported as "URI@local". All text is UTF-8.
class VNX_API XMLParser {
public:
    struct Attribute {
        std::string name, value;
    };

    /// Told of everything that Advance passes, at any depth. What they throw leaves Advance.
    struct Handlers {
        /// `attributes`: names and values by turns, then null.
        std::function<void(const char* name, const char** attributes)> start_element;
        std::function<void(const char* name)> end_element;
        std::function<void(std::string_view text)> text;
        /// The prefix of the default namespace is null.
        std::function<void(const char* prefix, const char* uri)> start_namespace;
        std::function<void(const char* prefix)> end_namespace;
    };

    /// In bytes, from the start of the input.
    struct Place {
        size_t offset, length;
    };

    /// `encoding` holds over what the document declares.
    explicit XMLParser(Filters::FilterReader& reader, const char* encoding = nullptr);
    XMLParser(const XMLParser&) = delete;
    XMLParser& operator=(const XMLParser&) = delete;
    ~XMLParser();

    /// Goes to the next start tag at the target depth. False when the element around that depth has ended, or the
    /// document. Throws on malformed XML.
    bool Advance();

    /// 0 is the root.
    uint32_t GetTargetDepth() const { return m_target_depth; }
    void SetTargetDepth(uint32_t depth) { m_target_depth = depth; }
    /// How many elements are open.
    uint32_t GetDepth() const { return m_depth; }

    // Of the element last found.
    uint32_t GetFoundDepth() const { return m_found_depth; }
    const std::string& GetName() const { return m_name; }
    const std::vector<Attribute>& GetAttributes() const { return m_attributes; }
    /// Null when it has none of that name.
    const std::string* FindAttribute(std::string_view name) const;

    Handlers& GetHandlers() { return m_handlers; }
    /// For handlers: where the tag or text lies. Of an empty element, the end has a place without length.
    Place GetPlace() const;

private:
    template <auto method, class... Args>
    static void Dispatch(void* user_data, Args... args);
    void OnStartElement(const char* name, const char** attributes);
    void OnEndElement(const char* name);
    void OnText(const char* text, int length);
    void OnStartNamespace(const char* prefix, const char* uri);
    void OnEndNamespace(const char* prefix);
    bool ParseMore();

    Filters::FilterReader& m_reader;
    std::unique_ptr<XML_ParserStruct, void (*)(XML_ParserStruct*)> mp_parser;
    Handlers m_handlers;
    std::exception_ptr m_thrown;

    uint32_t m_depth = 0;
    uint32_t m_target_depth = 0;
    uint32_t m_found_depth = 0;
    bool m_has_found = false;
    std::string m_name;
    std::vector<Attribute> m_attributes;

    size_t m_unfinished_bytes = 0;  ///< read since the last tag or text
    uint64_t m_total_bytes = 0;
};

}  // namespace vnx::XML
