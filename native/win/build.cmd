@echo off
rem Builds the helpers into the resources folder. Run it in a developer command prompt of Visual Studio.
setlocal
cd /d "%~dp0"
if not exist ..\..\resources mkdir ..\..\resources
if not exist build mkdir build
set FLAGS=/nologo /std:c++17 /EHsc /O2 /MT /W4 /utf-8 /D_WIN32_WINNT=0x0A00 /Fo"build\\"
cl %FLAGS% audio-sessions.cpp /Fe:..\..\resources\audio-sessions.exe /link ole32.lib user32.lib kernel32.lib || exit /b 1
cl %FLAGS% active-window.cpp /Fe:..\..\resources\active-window.exe /link user32.lib kernel32.lib || exit /b 1
