#!/usr/bin/python3
"""make_srgb_profile.py OUT.icc: writes the built-in profile of sRGB, as Little CMS makes it, in version 2.1."""

import ctypes
import sys
from pathlib import Path

lcms = ctypes.CDLL("liblcms2.so.2")
lcms.cmsCreate_sRGBProfile.restype = ctypes.c_void_p
profile = ctypes.c_void_p(lcms.cmsCreate_sRGBProfile())
lcms.cmsSetProfileVersion(profile, ctypes.c_double(2.1))
size = ctypes.c_uint32()
lcms.cmsSaveProfileToMem(profile, None, ctypes.byref(size))
data = (ctypes.c_uint8 * size.value)()
if not lcms.cmsSaveProfileToMem(profile, data, ctypes.byref(size)):
    sys.exit("the profile could not be made")
data[24:36] = bytes.fromhex("07cf 000a 0012 0000 0000 0000")  # the day of the standard, and not of the build
Path(sys.argv[1]).write_bytes(data)
