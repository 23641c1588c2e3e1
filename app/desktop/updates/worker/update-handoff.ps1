# Installs an update once the app has ended, where the native worker can't run. The app starts this script with -Launch:
# then it only starts itself once more, hidden and on its own feet, since a detached PowerShell would end at once.
param(
  [Parameter(Mandatory = $true)][int]$ParentId,
  [Parameter(Mandatory = $true)][string]$Installer,
  [Parameter(Mandatory = $true)][long]$Size,
  [Parameter(Mandatory = $true)][string]$Sha256,
  [Parameter(Mandatory = $true)][string]$Receipt,
  [Parameter(Mandatory = $true)][string]$Token,
  [string]$RestartExecutable = '',
  [string]$RestartSha256 = '',
  [switch]$DryRun,
  [int]$WaitSeconds = 120,
  [switch]$Launch
)

$ErrorActionPreference = 'Stop'
$largest = 314572800
$stage = 'validate-metadata'
$parentEnded = $false
$installerStarted = $false

function Test-Digest([string]$Text) {
  return $Text -cmatch '\A[0-9a-f]{64}\z'
}

function Assert-Task {
  if ($ParentId -lt 1 -or $Size -lt 2 -or $Size -gt $largest) { throw 'Invalid numbers' }
  if (-not (Test-Digest $Sha256) -or $Token -cnotmatch '\A[0-9a-f-]{36}\z') { throw 'Invalid digest or token' }
  if (-not [IO.Path]::IsPathRooted($Installer) -or -not [IO.Path]::IsPathRooted($Receipt)) { throw 'Invalid paths' }
  if ($WaitSeconds -lt 1 -or $WaitSeconds -gt 120) { throw 'Invalid time' }
  if ($RestartExecutable -eq '') { return }
  $name = [IO.Path]::GetFileName($RestartExecutable).ToLowerInvariant()
  if (-not [IO.Path]::IsPathRooted($RestartExecutable)) { throw 'Invalid path of the app' }
  if ($name -cne 'tivora.exe' -and $name -cne 'brennquist.exe') { throw 'Invalid name of the app' }
  if (-not (Test-Digest $RestartSha256)) { throw 'Invalid digest of the app' }
}

# Quotes by the rules of Windows' command lines: backslashes count only before a quotation mark, and at the end.
function QuoteArgument([string]$Text) {
  $inner = $Text -replace '(\\*)"', '$1$1\"'
  return '"' + ($inner -replace '(\\+)\z', '$1$1') + '"'
}

function Start-Hidden([string]$Path, [string]$Arguments) {
  $how = New-Object Diagnostics.ProcessStartInfo
  $how.FileName = $Path
  $how.Arguments = $Arguments
  $how.UseShellExecute = $true
  $how.WindowStyle = [Diagnostics.ProcessWindowStyle]::Hidden
  $process = [Diagnostics.Process]::Start($how)
  if ($null -eq $process) { throw 'Nothing has started' }
  $process.Dispose()
}

function Start-Worker {
  $script:stage = 'start-worker'
  $words = @('-NoProfile', '-NonInteractive', '-WindowStyle', 'Hidden', '-ExecutionPolicy', 'Bypass', '-File', $PSCommandPath)
  $words += @('-ParentId', $ParentId, '-Installer', $Installer, '-Size', $Size, '-Sha256', $Sha256)
  $words += @('-Receipt', $Receipt, '-Token', $Token, '-WaitSeconds', $WaitSeconds)
  if ($RestartExecutable -ne '') {
    $words += @('-RestartExecutable', $RestartExecutable, '-RestartSha256', $RestartSha256)
  }
  if ($DryRun) { $words += '-DryRun' }
  $line = ($words | ForEach-Object { QuoteArgument ([string]$_) }) -join ' '
  Start-Hidden ([IO.Path]::Combine($PSHOME, 'powershell.exe')) $line
}

function Get-SafeLength([string]$Path) {
  $file = New-Object IO.FileInfo($Path)
  if (-not $file.Exists -or ($file.Attributes -band [IO.FileAttributes]::ReparsePoint)) { throw 'No regular file' }
  return $file.Length
}

function Get-Digest([IO.Stream]$File) {
  $sha256 = [Security.Cryptography.SHA256]::Create()
  try {
    return [BitConverter]::ToString($sha256.ComputeHash($File)).Replace('-', '').ToLowerInvariant()
  } finally {
    $sha256.Dispose()
  }
}

# Readers see the receipt before it or the whole new one. A byte-order mark would make it unreadable.
function Write-Receipt([string]$Phase) {
  $at = [DateTime]::UtcNow.ToString('o')
  $told = @{ schema = 1; token = $Token; parentId = $ParentId; phase = $Phase; stage = $script:stage; at = $at }
  $bytes = (New-Object Text.UTF8Encoding($false)).GetBytes((ConvertTo-Json -Compress $told))
  $fresh = $Receipt + '.' + [Guid]::NewGuid().ToString('N') + '.tmp'
  try {
    $file = [IO.File]::Open($fresh, [IO.FileMode]::CreateNew, [IO.FileAccess]::Write, [IO.FileShare]::None)
    try {
      $file.Write($bytes, 0, $bytes.Length)
      $file.Flush($true)
    } finally {
      $file.Dispose()
    }
    if ([IO.File]::Exists($Receipt)) {
      [IO.File]::Replace($fresh, $Receipt, [NullString]::Value)
    } else {
      [IO.File]::Move($fresh, $Receipt)
    }
  } finally {
    [IO.File]::Delete($fresh)
  }
}

# The app takes its wish back by a file that holds the token.
function Assert-Wanted {
  $path = $Receipt + '.cancel'
  if (-not [IO.File]::Exists($path) -or [IO.File]::ReadAllText($path) -cne $Token) { return }
  $script:stage = 'cancelled'
  throw 'Cancelled'
}

function Wait-ForApp {
  $script:stage = 'wait-parent'
  $since = [Diagnostics.Stopwatch]::StartNew()
  $parent = Get-Process -Id $ParentId -ErrorAction SilentlyContinue
  while ($null -ne $parent -and -not $parent.WaitForExit(250)) {
    Assert-Wanted
    if ($since.Elapsed.TotalSeconds -ge $WaitSeconds) { throw 'The app has not ended' }
  }
  Assert-Wanted
  $script:parentEnded = $true
  if ($DryRun) { return }

  $script:stage = 'wait-app-processes'
  $since = [Diagnostics.Stopwatch]::StartNew()
  while (Get-Process -Name 'Tivora', 'Brennquist' -ErrorAction SilentlyContinue) {
    if ($since.Elapsed.TotalSeconds -ge $WaitSeconds) { throw 'Other processes of the app have not ended' }
    Start-Sleep -Milliseconds 250
  }
}

function Install-Update {
  $script:stage = 'verify-installer'
  if ((Get-SafeLength $Installer) -ne $Size) { throw 'Another installer' }
  # As long as the installer is open here, nobody can change or remove it.
  $file = [IO.File]::Open($Installer, [IO.FileMode]::Open, [IO.FileAccess]::Read, [IO.FileShare]::Read)
  try {
    if ($file.Length -ne $Size -or (Get-Digest $file) -cne $Sha256) { throw 'Another installer' }
    $file.Position = 0
    if ($file.ReadByte() -ne 77 -or $file.ReadByte() -ne 90) { throw 'No program' }
    if ($DryRun) {
      Write-Receipt 'verified-dry-run'
      return
    }
    Assert-Wanted
    $script:stage = 'start-installer'
    Start-Hidden $Installer '/S --updated --force-run'
    $script:installerStarted = $true
    Write-Receipt 'installer-started'
  } finally {
    $file.Dispose()
  }
}

# Nothing has been replaced yet, so the app is as it was.
function Open-AppAgain {
  if ($DryRun -or -not $parentEnded -or $installerStarted -or $RestartExecutable -eq '') { return }
  if ((Get-SafeLength $RestartExecutable) -gt $largest) { return }
  $file = [IO.File]::OpenRead($RestartExecutable)
  try {
    if ((Get-Digest $file) -cne $RestartSha256) { return }
  } finally {
    $file.Dispose()
  }
  Start-Hidden $RestartExecutable '--update-failed'
  Write-Receipt 'failed-reopened'
}

try {
  Assert-Task
  if ($Launch) {
    Start-Worker
  } else {
    $stage = 'open-installer'
    if ((Get-SafeLength $Installer) -ne $Size) { throw 'Another installer' }
    Write-Receipt 'waiting-parent'
    Wait-ForApp
    Install-Update
  }
} catch {
  try { Write-Receipt 'failed' } catch { }
  try { Open-AppAgain } catch { }
  exit 1
}
exit 0
