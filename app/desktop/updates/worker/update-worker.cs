// Installs an update once the app has ended. The app starts a copy of this program with one job, and hears by a
// receipt that it waits. It runs nothing but the installer that the job names and, when it has to give up before that
// has started, the app as it was.
using System;
using System.Collections.Generic;
using System.Diagnostics;
using System.IO;
using System.Security.Cryptography;
using System.Text;
using System.Text.RegularExpressions;
using System.Threading;
using System.Web.Script.Serialization;

static class UpdateWorker
{
    const int Done = 0, Failed = 1, InvalidJob = 2, Unconfirmed = 3, InstallerFailed = 4;

    static int Main(string[] arguments)
    {
        if (arguments.Length != 2 || arguments[0] != "--job") return InvalidJob;
        try
        {
            return new Handoff(Job.Read(Path.GetFullPath(arguments[1]))).Run();
        }
        catch (InvalidJobException)
        {
            return InvalidJob;
        }
        catch (Exception)
        {
            // Without a sound job, it isn't known yet where to tell of the failure.
            return Failed;
        }
    }

    class InvalidJobException : Exception { }

    /// <summary>What the app wants, as far as it makes sense.</summary>
    class Job
    {
        public string Token, Installer, Receipt, Sha256, RestartExecutable, RestartSha256;
        public int ParentId, WaitSeconds;
        public long Size;
        public bool DryRun;

        public static Job Read(string path)
        {
            Files.RefuseUnsafe(path, 16384);
            var reader = new JavaScriptSerializer { MaxJsonLength = 16384, RecursionLimit = 8 };
            var given = reader.DeserializeObject(File.ReadAllText(path)) as Dictionary<string, object>;
            Expect(given != null && given.Count == 12);
            object schema, dryRun;
            Expect(given.TryGetValue("schema", out schema) && schema is int && (int)schema == 1);
            Expect(given.TryGetValue("dryRun", out dryRun) && dryRun is bool);
            var job = new Job
            {
                Token = (string)given["token"],
                ParentId = (int)given["parentId"],
                WaitSeconds = (int)given["waitSeconds"],
                Installer = (string)given["installer"],
                Receipt = (string)given["receipt"],
                Size = given["size"] is int ? (int)given["size"] : (long)given["size"],
                Sha256 = (string)given["sha256"],
                RestartExecutable = (string)given["restartExecutable"],
                RestartSha256 = (string)given["restartSha256"],
                DryRun = (bool)dryRun,
            };
            Expect((string)given["kind"] == "tivora-verified-update-v1");
            Expect(Matches(job.Token, "[0-9a-f-]{36}") && IsDigest(job.Sha256));
            Expect(job.ParentId >= 1 && job.WaitSeconds >= 1 && job.WaitSeconds <= 120);
            Expect(job.Size >= 2 && job.Size <= Files.LargestProgram);

            var folder = Path.GetDirectoryName(path);
            job.Receipt = Path.GetFullPath(job.Receipt);
            job.Installer = Path.GetFullPath(job.Installer);
            Expect(Path.GetFileName(path) == "job-" + job.Token + ".json");
            Expect(job.Receipt == Path.Combine(folder, "handoff-" + job.Token + ".json"));
            Expect(Path.GetDirectoryName(job.Installer) == folder);
            Expect(Matches(Path.GetFileName(job.Installer), @"Tivora-Setup-[0-9]+\.[0-9]+\.[0-9]+\.exe"));

            if (job.RestartExecutable == "")
            {
                Expect(job.RestartSha256 == "");
                return job;
            }
            job.RestartExecutable = Path.GetFullPath(job.RestartExecutable);
            var name = Path.GetFileName(job.RestartExecutable).ToLowerInvariant();
            Expect((name == "tivora.exe" || name == "brennquist.exe") && IsDigest(job.RestartSha256));
            return job;
        }

        static void Expect(bool holds)
        {
            if (!holds) throw new InvalidJobException();
        }

        static bool IsDigest(string text)
        {
            return Matches(text, "[0-9a-f]{64}");
        }

        /// <summary>The whole text: "$" alone would let a line end pass.</summary>
        static bool Matches(string text, string pattern)
        {
            return Regex.IsMatch(text, @"\A" + pattern + @"\z");
        }
    }

    class Handoff
    {
        readonly Job job;
        string stage = "validate-metadata";
        bool parentEnded, installerStarted;

        public Handoff(Job job)
        {
            this.job = job;
        }

        public int Run()
        {
            try
            {
                if (job.RestartExecutable != "") Files.RefuseUnsafe(job.RestartExecutable, Files.LargestProgram);
                OpenInstaller();
                WaitForParent();
                if (!job.DryRun) WaitForOtherProcesses();
                return Install();
            }
            catch (Exception)
            {
                Try(() => Tell("failed"));
                if (!job.DryRun && parentEnded && !installerStarted && job.RestartExecutable != "") Try(Reopen);
                return Failed;
            }
        }

        void OpenInstaller()
        {
            stage = "open-installer";
            RefuseOtherInstaller();
            RefuseCancelled();
            Tell("waiting-parent");
        }

        void WaitForParent()
        {
            stage = "wait-parent";
            var since = Stopwatch.StartNew();
            using (var parent = Processes.Find(job.ParentId))
            {
                while (parent != null && !Processes.EndsWithin(parent, 100))
                {
                    RefuseCancelled();
                    if (since.Elapsed.TotalSeconds >= job.WaitSeconds) throw new TimeoutException();
                }
            }
            // Whoever took the wish back goes on without an update, and doesn't want the app opened again.
            RefuseCancelled();
            parentEnded = true;
        }

        /// <summary>Others, such as a browser's host, may still run the program that the installer replaces.</summary>
        void WaitForOtherProcesses()
        {
            stage = "wait-app-processes";
            var since = Stopwatch.StartNew();
            while (Processes.Run("Tivora") || Processes.Run("Brennquist"))
            {
                RefuseCancelled();
                if (since.Elapsed.TotalSeconds >= job.WaitSeconds) throw new TimeoutException();
                Thread.Sleep(150);
            }
        }

        int Install()
        {
            stage = "verify-installer";
            // As long as the installer is open here, nobody can change or remove it.
            using (var file = new FileStream(job.Installer, FileMode.Open, FileAccess.Read, FileShare.Read))
            {
                RefuseOtherInstaller();
                if (file.Length != job.Size || Files.DigestOf(file) != job.Sha256) throw new InvalidDataException();
                file.Position = 0;
                if (file.ReadByte() != 'M' || file.ReadByte() != 'Z') throw new InvalidDataException();
                RefuseCancelled();
                if (job.DryRun)
                {
                    Tell("verified-dry-run");
                    return Done;
                }
                stage = "start-installer";
                using (var installer = Processes.Start(job.Installer, "/S --updated --force-run"))
                {
                    installerStarted = true;
                    Tell("installer-started");
                    stage = "wait-installer";
                    if (!installer.WaitForExit(600000))
                    {
                        Tell("installer-unconfirmed");
                        return Unconfirmed;
                    }
                    var code = installer.ExitCode;
                    Tell(code == 0 ? "installation-complete" : "installation-failed", code);
                    return code == 0 ? Done : InstallerFailed;
                }
            }
        }

        /// <summary>Nothing has been replaced yet, so the app is as it was.</summary>
        void Reopen()
        {
            Files.RefuseUnsafe(job.RestartExecutable, Files.LargestProgram);
            using (var file = File.OpenRead(job.RestartExecutable))
            {
                if (Files.DigestOf(file) != job.RestartSha256) return;
            }
            Processes.Start(job.RestartExecutable, "--update-failed").Dispose();
            Tell("failed-reopened");
        }

        void RefuseOtherInstaller()
        {
            Files.RefuseUnsafe(job.Installer, Files.LargestProgram);
            if (new FileInfo(job.Installer).Length != job.Size) throw new InvalidDataException();
        }

        /// <summary>The app takes its wish back by a file that holds the token.</summary>
        void RefuseCancelled()
        {
            var path = job.Receipt + ".cancel";
            if (!File.Exists(path)) return;
            Files.RefuseUnsafe(path, 128);
            if (File.ReadAllText(path) != job.Token) return;
            stage = "cancelled";
            throw new OperationCanceledException();
        }

        void Tell(string phase, int? installerExitCode = null)
        {
            var receipt = new Dictionary<string, object>
            {
                { "schema", 1 },
                { "token", job.Token },
                { "parentId", job.ParentId },
                { "phase", phase },
                { "stage", stage },
                { "at", DateTime.UtcNow.ToString("o") },
                { "worker", "native-v1" },
            };
            if (installerExitCode.HasValue) receipt.Add("installerExitCode", installerExitCode.Value);
            Files.Publish(job.Receipt, new JavaScriptSerializer().Serialize(receipt));
        }

        static void Try(Action action)
        {
            try
            {
                action();
            }
            catch (Exception)
            {
                // There is nobody left to tell.
            }
        }
    }

    static class Files
    {
        public const long LargestProgram = 314572800;
        const int LargestReceipt = 2048;

        /// <summary>Neither the file nor a folder above it may lead elsewhere.</summary>
        public static void RefuseUnsafe(string path, long limit)
        {
            var file = new FileInfo(path);
            if (!file.Exists || IsLink(file) || file.Length > limit) throw new InvalidDataException();
            for (var folder = file.Directory; folder != null; folder = folder.Parent)
            {
                if (IsLink(folder)) throw new InvalidDataException();
            }
        }

        static bool IsLink(FileSystemInfo entry)
        {
            return (entry.Attributes & FileAttributes.ReparsePoint) != 0;
        }

        public static string DigestOf(Stream file)
        {
            using (var sha256 = SHA256.Create())
            {
                return BitConverter.ToString(sha256.ComputeHash(file)).Replace("-", "").ToLowerInvariant();
            }
        }

        /// <summary>Readers see the receipt before it or the whole new one.</summary>
        public static void Publish(string path, string text)
        {
            var bytes = new UTF8Encoding(false).GetBytes(text);
            if (bytes.Length > LargestReceipt) throw new InvalidDataException();
            var fresh = path + "." + Guid.NewGuid().ToString("N") + ".tmp";
            try
            {
                using (var file = new FileStream(fresh, FileMode.CreateNew, FileAccess.Write, FileShare.None))
                {
                    file.Write(bytes, 0, bytes.Length);
                    file.Flush(true);
                }
                if (File.Exists(path))
                {
                    RefuseUnsafe(path, LargestReceipt);
                    File.Replace(fresh, path, null);
                }
                else
                {
                    File.Move(fresh, path);
                }
            }
            finally
            {
                File.Delete(fresh);
            }
        }
    }

    static class Processes
    {
        public static Process Find(int id)
        {
            try
            {
                return Process.GetProcessById(id);
            }
            catch (ArgumentException)
            {
                return null;
            }
        }

        public static bool EndsWithin(Process process, int milliseconds)
        {
            var since = Stopwatch.StartNew();
            if (process.WaitForExit(milliseconds)) return true;
            // Not every system can wait for a process that others have started: there, look whether it is still known.
            Thread.Sleep(Math.Max(0, milliseconds - (int)since.ElapsedMilliseconds));
            return Find(process.Id) == null;
        }

        public static bool Run(string name)
        {
            var found = Process.GetProcessesByName(name);
            foreach (var process in found) process.Dispose();
            return found.Length > 0;
        }

        /// <summary>Starts a program without the system's shell, and without a window.</summary>
        public static Process Start(string path, string arguments)
        {
            var how = new ProcessStartInfo(path, arguments) { UseShellExecute = false, CreateNoWindow = true };
            var process = Process.Start(how);
            if (process == null) throw new InvalidOperationException();
            return process;
        }
    }
}
