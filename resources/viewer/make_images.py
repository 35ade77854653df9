#!/usr/bin/python3
"""make_images.py OUT: draws the viewer's images, and writes them as rows of C++: name, hot spot, PNG file."""

import subprocess
import sys

INK, BLUE, GREY, LIGHT = "#3a4550", "#2468b4", "#a0a6ac", "#dce8f5"


def shape(kind, fill="none", stroke=INK, width=1.2, **attributes):
    """width_="5" stands for the attribute "width"."""
    text = "".join(f' {name.rstrip("_").replace("_", "-")}="{value}"' for name, value in attributes.items())
    return f'<{kind} fill="{fill}" stroke="{stroke}" stroke-width="{width}"{text}/>'


def path(d, fill="none", stroke=INK, width=1.2, **attributes):
    return shape("path", fill, stroke, width, d=d, stroke_linecap="round", stroke_linejoin="round", **attributes)


def box(x, y, width, height, fill="none", stroke=INK, line=1, **attributes):
    return shape("rect", fill, stroke, line, x=x, y=y, width_=width, height=height, **attributes)


def solid(d, color=INK):
    return path(d, color, "none")


def bars(*rows, color=INK):
    """Lines of text: each is (y, from, to)."""
    return "".join(path(f"M{left} {y}H{right}", stroke=color) for y, left, right in rows)


def turned(body, angle, size=16):
    return f'<g transform="rotate({angle} {size / 2} {size / 2})">{body}</g>'


def mirrored(body, size=16):
    return f'<g transform="matrix(-1 0 0 1 {size} 0)">{body}</g>'


def outlined(d, width=1.2):
    """Lines of a cursor: visible on any ground."""
    return path(d, stroke="#fff", width=width + 2) + path(d, stroke="#000", width=width)


def page(x, y, width, height):
    return box(x + .5, y + .5, width - 1, height - 1, "#fff")


def magnifier(sign):
    return (shape("circle", "#fff", BLUE, 1.5, cx=6.5, cy=6.5, r=4.8) + path("M10.2 10.2L14.2 14.2", width=2.2)
            + path(sign, width=1.4))


def check_box(color, fill, tick=""):
    return box(5.5, 7.5, 12, 12, fill, color) + (path(tick, stroke=color, width=2) if tick else "")


def dashes(pattern):
    return path("M2 5H48", stroke="#000", width=2, stroke_dasharray=pattern).replace('"round"', '"butt"')


def cross(size, color, width):
    return path(f"M2 2L{size - 2} {size - 2}M{size - 2} 2L2 {size - 2}", stroke=color, width=width)


HORIZONTAL, VERTICAL = "M3 8H13", "M8 3V13"
PLUS, MINUS = "M4.3 6.5H8.7M6.5 4.3V8.7", "M4.3 6.5H8.7"
TICK = "M8 13.5L10.7 16.5L15.3 10"
ARROW = path("M1 .7V12.4L3.9 9.9L5.9 14.6L7.9 13.7L5.9 9.2L9.8 9Z", "#fff", "#000", 1)
RESIZE = outlined("M2.5 8H13.5M5 5.3L2.3 8L5 10.7M11 5.3L13.7 8L11 10.7")
POINTING = path("M7 1.8C7 .2 9.6 .2 9.6 1.8V9C12 8.4 12.4 9.6 12.4 10C14.4 9.4 15.2 10.4 15.2 11C17.2 10.6 17.8 11.6 "
                "17.8 12.6V16.4C17.8 19 16.4 20 16.4 22H8C8 20 3.4 16 2.6 13.6C2.2 12 4.2 11 5.4 12.6L7 14.4Z",
                "#fff", "#000", 1.2)
HAND = path("M10.5 17.5V10C10.5 8 13 8 13 10V15V7.5C13 5.5 15.6 5.5 15.6 7.5V15V7C15.6 5 18.2 5 18.2 7V15V9C18.2 7 "
            "20.8 7 20.8 9V19C20.8 23 19 24 19 27H11.5C11.5 24 7 20.5 6 17.5C5.5 15.5 8 14.8 9 16Z", "#fff", "#000")
GRIP = path("M9.5 18V14.5C9.5 12.6 12.4 12.4 12.8 13.8C13 12 15.6 12 15.8 13.6C16.2 12.2 18.4 12.4 18.6 14C19 13 21 13.2 "
            "21 15V19.5C21 23 19 24 19 27H11.5C11.5 24 8 22.5 7.6 20C7.4 18.6 8.6 18 9.5 18Z", "#fff", "#000")
GLOBE = (shape("circle", LIGHT, BLUE, 1.2, cx=24, cy=16, r=5.5) + path("M18.5 16H29.5M24 10.5V21.5", stroke=BLUE, width=1)
         + shape("ellipse", stroke=BLUE, width=1, cx=24, cy=16, rx=2.6, ry=5.5))
ZOOM = shape("circle", "#fff", "#000", 1.6, cx=16, cy=16, r=7.5) + outlined("M22 22L28 28", 2.6)
NEXT = solid("M4.5 2.5L11.5 8L4.5 13.5Z", BLUE)
LAST = solid("M3 2.5L10 8L3 13.5Z", BLUE) + path("M12 3V13", stroke=BLUE, width=2)
TURN = path("M12.6 5.2A5.4 5.4 0 1 0 13.4 8.6", stroke=BLUE, width=1.7) + solid("M13.9 1.6V6.8H8.7Z", BLUE)
LINES = (3.5, 2, 14), (6.5, 2, 10), (9.5, 2, 14), (12.5, 2, 8)
TWO_PAGES = page(1, 3, 7, 10) + page(8, 3, 7, 10)
BOOKMARK = solid("M4 1.5H12V14.5L8 11L4 14.5Z", BLUE)
LAYERS = "".join(path(f"M8 {y}L14.5 {y + 3.2}L8 {y + 6.4}L1.5 {y + 3.2}Z", fill, BLUE)
                 for y, fill in ((7.6, "#8fb7e0"), (4.6, LIGHT), (1.6, "#fff")))
PRINTER = box(4.5, 1.5, 7, 4, "#fff") + box(1.5, 5.5, 13, 6, "#c9d1d8", rx=1) + box(4.5, 9.5, 7, 5, "#fff")
FLOPPY = (path("M1.5 1.5H12L14.5 4V14.5H1.5Z", BLUE, "#174a85", 1) + box(4.5, 1.5, 6, 4, "#fff", "none")
          + box(3.5, 8.5, 9, 6, "#fff", "none"))
FOLDER = path("M1.5 13.5V3.5H6L7.5 5H13.5V7", "#e8b64c", "#9a7421", 1) + path("M1.5 13.5L4 7.5H15L12.8 13.5Z", "#f7d583",
                                                                                 "#9a7421", 1)
BINOCULARS = (shape("circle", "#fff", INK, 1.5, cx=4.3, cy=10.7, r=3) + shape("circle", "#fff", INK, 1.5, cx=11.7, cy=10.7, r=3)
              + path("M2 8.5L4 3H6.5V8.5M14 8.5L12 3H9.5V8.5M7 7H9", width=1.6))

# Name: size, hot spot of a cursor, content.
IMAGES = {
    "cross": ((32, 32), (16, 16), outlined("M16 7V14M16 18V25M7 16H14M18 16H25")),
    "drawline": ((32, 32), (16, 16), outlined("M16 10V22M10 16H22") + outlined("M21 27L27 21")),
    "zoomin": ((32, 32), (16, 16), ZOOM + path("M12.5 16H19.5M16 12.5V19.5", stroke="#000", width=1.6)),
    "zoomout": ((32, 32), (16, 16), ZOOM + path("M12.5 16H19.5", stroke="#000", width=1.6)),
    "arrow": ((16, 16), (0, 0), ARROW),
    "pointhand": ((32, 32), (8, 0), POINTING),
    "pointhandweb": ((32, 32), (8, 0), POINTING + GLOBE),
    "dragginghand": ((32, 32), (16, 16), GRIP),
    "hand": ((32, 32), (16, 16), HAND),
    "sizenwse": ((16, 16), (8, 8), turned(RESIZE, 45)),
    "sizenesw": ((16, 16), (8, 8), turned(RESIZE, -45)),
    "sizewe": ((16, 16), (8, 8), RESIZE),
    "sizens": ((16, 16), (8, 8), turned(RESIZE, 90)),
    "checked_box": ((23, 27), None, check_box(INK, "#fff", TICK)),
    "check_box": ((23, 27), None, check_box(INK, "#fff")),
    "disabled_checked_box": ((23, 27), None, check_box(GREY, "#eee", TICK)),
    "disabled_check_box": ((23, 27), None, check_box(GREY, "#eee")),
    "dash1": ((50, 10), None, dashes("none")),
    "dash2": ((50, 10), None, dashes("2 2")),
    "dash3": ((50, 10), None, dashes("5 3")),
    "dash4": ((50, 10), None, dashes("6 3 2 3")),
    "dash5": ((50, 10), None, dashes("10 3 4 3")),
    "dash6": ((50, 10), None, dashes("10 4")),
    "close_icon_x": ((9, 9), None, cross(9, INK, 1.5)),
    "close_icon_white_x": ((12, 12), None, cross(12, "#fff", 1.8)),
    "close_icon_white_focus_x": ((12, 12), None, box(0, 0, 12, 12, "#c0392b", "none") + cross(12, "#fff", 1.8)),
    "button_pages": ((16, 16), None, page(5, 1, 9, 12) + page(2, 3, 9, 12) + bars((7, 4.5, 8.5), (9.5, 4.5, 8.5))),
    "button_bookmarks": ((16, 16), None, BOOKMARK),
    "button_layers": ((16, 16), None, LAYERS),
    "button_search": ((24, 24), None, box(0, 0, 24, 24, "#fff", "none")
                      + f'<g transform="translate(4 4)">{magnifier("")}</g>'),
    "button_dropdown": ((16, 16), None, solid("M4 6H12L8 10.5Z")),
    "icon_file_open": ((16, 16), None, FOLDER),
    "icon_file_save": ((16, 16), None, FLOPPY),
    "icon_find": ((16, 16), None, BINOCULARS),
    "icon_hand": ((16, 16), None, f'<g transform="translate(-1.5 -2.4) scale(.66)">{HAND}</g>'),
    "icon_txt_select": ((16, 16), None, path("M2 13.5L5.5 3.5L9 13.5M3.3 10H7.7", width=1.5)
                        + path("M11 2.5H14.5M12.75 2.5V13.5M11 13.5H14.5", stroke=BLUE)),
    "icon_info": ((16, 16), None, shape("circle", BLUE, "none", cx=8, cy=8, r=7) + path("M8 7.3V11.6", stroke="#fff", width=2)
                  + shape("circle", "#fff", "none", cx=8, cy=4.5, r=1.2)),
    "icon_select_rect": ((16, 16), None, box(1.5, 3.5, 13, 9, stroke_dasharray="2 1.5")),
    "icon_select_struct": ((16, 16), None, bars(*LINES) + box(1.5, 5, 9, 6, "#000", "none", fill_opacity=.25)),
    "icon_first_page": ((16, 16), None, mirrored(LAST)),
    "icon_last_page": ((16, 16), None, LAST),
    "icon_mode_facing": ((16, 16), None, TWO_PAGES),
    "icon_mode_facing_cont": ((16, 16), None, "".join(page(x, y, 6, 7) for x in (2, 8) for y in (1, 8))),
    "icon_mode_fit_page": ((16, 16), None, page(3, 1, 10, 14) + turned(path("M4 8H12M6 6L4 8L6 10M10 6L12 8L10 10", stroke=BLUE), 90)
                           + path("M5.5 8H10.5", stroke=BLUE)),
    "icon_mode_fit_width": ((16, 16), None, page(1, 2, 14, 12) + path("M3.5 8H12.5M5.5 6L3.5 8L5.5 10M10.5 6L12.5 8L10.5 10",
                                                                     stroke=BLUE)),
    "icon_mode_single_cont": ((16, 16), None, page(3, 0, 10, 7) + page(3, 8, 10, 7)),
    "icon_mode_single_page": ((16, 16), None, page(3, 1, 10, 14) + bars((5, 5.5, 10.5), (8, 5.5, 10.5), (11, 5.5, 8.5), color=GREY)),
    "icon_next_page": ((16, 16), None, NEXT),
    "icon_prev_page": ((16, 16), None, mirrored(NEXT)),
    "icon_print": ((16, 16), None, PRINTER),
    "icon_rotate_clockwise": ((16, 16), None, TURN),
    "icon_rotate_counterclockwise": ((16, 16), None, mirrored(TURN)),
    "icon_zoom_in": ((16, 16), None, magnifier(PLUS)),
    "icon_zoom_out": ((16, 16), None, magnifier(MINUS)),
    "icon_underline": ((16, 16), None, box(0, 0, 16, 16, "#fff", "none") + path("M4.5 2.5V7.5A3.5 3.5 0 0 0 11.5 7.5V2.5", width=1.7)
                       + path("M3.5 14H12.5", width=1.4)),
    "icon_text_align_center": ((16, 16), None, bars((3.5, 2, 14), (6.5, 4, 12), (9.5, 2, 14), (12.5, 5, 11))),
    "icon_text_align_left": ((16, 16), None, bars(*LINES)),
    "icon_text_align_right": ((16, 16), None, mirrored(bars(*LINES))),
}


def draw(size, body):
    svg = f'<svg xmlns="http://www.w3.org/2000/svg" width="{size[0]}" height="{size[1]}">{body}</svg>'
    return subprocess.run(["rsvg-convert"], input=svg.encode(), stdout=subprocess.PIPE, check=True).stdout


def main():
    with open(sys.argv[1], "w") as out:
        for name, (size, hot_spot, body) in IMAGES.items():
            png = draw(size, body)
            x, y = hot_spot or (0, 0)
            text = "".join(f"\\{byte:03o}" for byte in png)
            out.write(f'{{"{name}", {x}, {y}, {{"{text}", {len(png)}}}}},\n')


if __name__ == "__main__":
    main()
