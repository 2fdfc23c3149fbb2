# Checks Taleweft on Windows from outside, in the words of its own Doctor.
# It changes nothing but its report: it prints what to do, and never does it.
param(
  [string]$AppPath,
  [string[]]$AppArgs = @(),
  [string]$ReportPath = (Join-Path ([Environment]::GetFolderPath('Desktop')) 'Taleweft troubleshooter report.txt')
)

# This file is ASCII, so that every PowerShell reads it alike.
$dot = " $([char]0xB7) "
$utf8 = New-Object System.Text.UTF8Encoding $false
[Console]::OutputEncoding = $utf8
$report = New-Object System.Collections.Generic.List[string]
$script:problems = 0

function Say([string]$line) {
  $report.Add($line)
  [Console]::WriteLine($line)
}

function SayRow([string]$row) {
  Say "  $row"
  if ($row -match '^(Needs attention|Not working)') { $script:problems++ }
}

function Row([string]$status, [string]$label, [string]$found) { SayRow (($status, $label, $found) -join $dot) }

function CheckBrowser {
  $names = 'Google\Chrome\Application\chrome.exe', 'Microsoft\Edge\Application\msedge.exe',
    'Chromium\Application\chrome.exe', 'BraveSoftware\Brave-Browser\Application\brave.exe'
  $folders = $env:ProgramFiles, ${env:ProgramFiles(x86)}, $env:LOCALAPPDATA | Where-Object { $_ }
  $places = @($env:KELMO_BROWSER) + @(foreach ($name in $names) { foreach ($folder in $folders) { Join-Path $folder $name } })
  $found = $places | Where-Object { $_ -and (Test-Path -LiteralPath $_) } | Select-Object -First 1
  if ($found) { return Row 'Working' 'The browser that shows the window' $found }
  Row 'Not working' 'The browser that shows the window' 'Neither Chrome, Edge, Chromium nor Brave was found.'
  Say '      Install one of them. It need not be the browser that you use.'
}

function ReadProbe {
  $start = New-Object System.Diagnostics.ProcessStartInfo
  $start.FileName = $AppPath
  $start.Arguments = ($AppArgs | ForEach-Object { '"' + $_ + '"' }) -join ' '
  $start.UseShellExecute = $false
  $start.RedirectStandardOutput = $true
  $start.RedirectStandardError = $true
  $start.StandardOutputEncoding = $utf8
  $start.StandardErrorEncoding = $utf8
  $start.EnvironmentVariables['KELMO_INSTALL_PROBE'] = '1'
  try { $process = [System.Diagnostics.Process]::Start($start) } catch { return $_.Exception.Message }
  $output = $process.StandardOutput.ReadToEndAsync()
  $complaints = $process.StandardError.ReadToEndAsync()
  if (-not $process.WaitForExit(120000)) { $process.Kill() }
  "$($output.Result)`n$($complaints.Result)" -split '\r?\n' | Where-Object { $_ }
}

function CheckApplication {
  if (-not (Test-Path -LiteralPath $AppPath)) {
    Row 'Not working' 'Taleweft' "nothing at $AppPath"
    return Say '      INSTALL-windows.md says how to install it.'
  }
  if (Get-Process -Name 'Taleweft' -ErrorAction SilentlyContinue) {
    Row 'For your information' 'Taleweft' 'Taleweft is open right now; not started: it is already open'
    return Say '      Its own checks are under Settings, Doctor.'
  }
  $lines = @(ReadProbe)
  if (-not ($lines -cmatch '^INSTALL_PROBE ')) {
    Row 'Not working' 'Taleweft' 'it did not come as far as checking itself. Its last words:'
    $lines -cnotmatch '^ +at ' | Select-Object -Last 8 | ForEach-Object { Say "      | $_" }
    return Say '      Install it again as INSTALL-windows.md says. Your stories are kept apart from it.'
  }
  Row 'Working' 'Taleweft' 'Taleweft started and checked itself'
  foreach ($line in $lines) {
    if ($line -cmatch '^DOCTOR_FIX (\$ .*)') { Say "        $($Matches[1])" }
    elseif ($line -cmatch '^DOCTOR_FIX (.*)') { Say "      $($Matches[1])" }
    elseif ($line -cmatch '^DOCTOR (.*)') { SayRow $Matches[1] }
  }
}

# There is no installer for Windows: Taleweft runs from the folder that this file came in.
if (-not $AppPath) {
  $node = Get-Command node -ErrorAction SilentlyContinue
  $AppPath = if ($node) { $node.Source } else { 'node.exe' }
  $AppArgs = @(Join-Path $PSScriptRoot '..\..\out\main\index.js')
}

Say 'Taleweft troubleshooter'
CheckBrowser
CheckApplication
Say ''
if ($script:problems -eq 0) { Say 'RESULT: nothing needs attention' }
else { Say "RESULT: $($script:problems) thing(s) need attention" }

try {
  [System.IO.File]::WriteAllLines($ReportPath, $report, $utf8)
  [Console]::WriteLine("This report was saved as $ReportPath")
} catch {
  [Console]::WriteLine("This report could not be saved: $($_.Exception.Message)")
}
exit [int]($script:problems -gt 0)
