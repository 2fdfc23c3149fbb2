@echo off
rem Double-click this file. It checks Taleweft and changes nothing.
powershell.exe -NoProfile -ExecutionPolicy Bypass -File "%~dp0troubleshoot.ps1" %*
pause
