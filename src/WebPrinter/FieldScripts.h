#pragma once

#include <string>

/// Scripts that run in a page whose fields become fields of its PDF file.
namespace vnx::WebPrinter::PageScripts {

/// Gives each field an outline that nobody sees, and whose colour is the field's number. Ends with what the fields are,
/// in JSON.
inline const std::string e_mark_fields = R"({
    const typed = /^(text|search|tel|url|email|password|number|date|datetime-local|month|week|time|textarea)$/;
    const most_fields = 10000;
    const canvas = new OffscreenCanvas(1, 1).getContext("2d", {willReadFrequently: true});
    const owners = [];

    const getColor = color => {
        for (canvas.fillStyle of ["white", color])
            canvas.fillRect(0, 0, 1, 1);
        return [...canvas.getImageData(0, 0, 1, 1).data];
    };
    /// Of what is typed, from the edges, clockwise.
    const getInset = (field, style, has_arrow) => [
        field.clientTop + parseFloat(style.paddingTop),
        field.offsetWidth - field.clientLeft - field.clientWidth + parseFloat(style.paddingRight),
        field.offsetHeight - field.clientTop - field.clientHeight + parseFloat(style.paddingBottom),
        field.clientLeft + parseFloat(style.paddingLeft) + (has_arrow ? 4 : 0)];
    const getAlignment = style => style.textAlign == "center" ? 1
        : style.textAlign == "right" || style.textAlign == (style.direction == "rtl" ? "start" : "end") ? 2 : 0;
    /// In a PDF file, dots make groups of fields. Those of other names must not.
    const getName = name => /^([^.]+[.]){0,9}[^.]+$/.test(name) ? name : name.replaceAll(".", "_");
    /// Radio buttons with one name are one field, within their form.
    const getGroup = (field, root) => {
        const owner = field.form ?? root;
        owners.includes(owner) || owners.push(owner);
        return field.type == "radio" && field.name ? owners.indexOf(owner) + " " + field.name : "" + fields.length;
    };

    const describe = (field, root) => {
        const is_button = field.type == "checkbox" || field.type == "radio", is_list = field.localName == "select";
        const has_rows = is_list && (field.multiple || field.size > 1);
        const choices = is_button ? null : is_list ? field.options : field.list?.options;
        const style = getComputedStyle(field), hint = getComputedStyle(field, "::placeholder");
        const zoom = field.currentCSSZoom, is_secret = style.webkitTextSecurity != "none";
        if (!is_button && !is_list && !typed.test(field.type) || style.writingMode != "horizontal-tb")
            return null;
        return {
            type: is_button ? field.type : choices ? "choice" : "text",
            group: getGroup(field, root),
            name: getName(field.name || field.id || "field"),
            title: field.title,
            value: is_secret ? "" : field.value,
            hint: hint.opacity == 0 || /[,/] 0[)]$/.test(hint.color) ? "" : field.placeholder ?? "",
            hint_color: getColor(hint.color),
            choices: [...choices ?? []].map(choice => [choice.label, choice.value, !!choice.selected]),
            length: field.maxLength ?? -1,
            size: zoom * parseFloat(style.fontSize),
            color: getColor(style.color),
            alignment: getAlignment(style),
            inset: is_button ? [0, 0, 0, 0] : getInset(field, style, is_list && !has_rows).map(part => zoom * part),
            flags: Object.entries({
                checked: field.checked,
                combo: choices && !has_rows,
                disabled: field.matches(":disabled"),
                editable: field.list,
                multiline: field.type == "textarea",
                multiple: is_list && field.multiple,
                password: is_secret,
                read_only: field.readOnly || field.matches(":disabled"),
                required: field.required
            }).filter(flag => flag[1]).map(flag => flag[0])
        };
    };

    globalThis.fields = [];
    const descriptions = [];
    const visit = root => {
        for (const field of root.querySelectorAll("input, select, textarea")) {
            const description = fields.length < most_fields && describe(field, root);
            if (!description)
                continue;
            descriptions.push(description);
            const number = fields.push(field);
            field.style.setProperty("outline", `1px solid rgb(0 ${number >> 8} ${number & 255} / 0.4%)`, "important");
            field.style.setProperty("outline-offset", "-1px", "important");
        }
        for (const part of root.querySelectorAll("*"))
            if (part.shadowRoot ?? part.contentDocument)
                visit(part.shadowRoot ?? part.contentDocument);
    };
    visit(document);
    JSON.stringify(descriptions, (key, value) => value?.toWellFormed?.() ?? value);
})";

/// What is typed and ticked in the fields with these numbers. All keep their size.
inline const std::string e_hide_answers = R"(numbers => {
    for (const field of fields)
        field.style.removeProperty("outline");
    for (const field of JSON.parse(numbers).map(number => fields[number - 1])) {
        const set = (property, value) => field.style.setProperty(property, value, "important");
        const style = getComputedStyle(field);
        if (style.fieldSizing == "content")
            for (const side of ["width", "height"])
                set(side, style[side]);
        if (field.type == "checkbox" || field.type == "radio") {
            set("visibility", "hidden");
        } else if (field.type == "textarea") {
            if (field.value || field.placeholder)
                field[field.value ? "value" : "placeholder"] = " ";
        } else if (field.localName == "select" && (field.multiple || field.size > 1)) {
            for (const choice of field.querySelectorAll("*"))
                choice.style.setProperty("visibility", "hidden", "important");
        } else {
            set("text-indent", "-99999px");
            set("text-align", "start");
        }
    }
})";

}  // namespace vnx::WebPrinter::PageScripts
