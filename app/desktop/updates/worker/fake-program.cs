// For tests: stands for the installer and for the app. Leaves its arguments beside itself, runs what is named there, and
// ends as it is told there.
using System.Diagnostics;
using System.IO;

static class FakeProgram
{
    static int Main(string[] arguments)
    {
        var own = typeof(FakeProgram).Assembly.Location;
        File.AppendAllText(own + ".started", string.Join(" ", arguments) + "\n");
        if (File.Exists(own + ".runs")) Process.Start(File.ReadAllText(own + ".runs")).WaitForExit();
        return File.Exists(own + ".exit") ? int.Parse(File.ReadAllText(own + ".exit")) : 0;
    }
}
