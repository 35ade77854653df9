using System;
using gelvane.Common;

/// Prints what went wrong. A test program ends with the number of faults.
static class Faults {
    public static int Count;

    public static void Expect(bool holds, string what) {
        if (holds)
            return;
        Console.WriteLine("fault: " + what);
        ++Count;
    }

    public static void ExpectFailure(Action action, string what) {
        try {
            action();
        } catch (CorvixException) {
            return;
        }
        Expect(false, what + " doesn't throw");
    }
}
