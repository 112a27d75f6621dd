@echo off & setlocal
cd /d "%~dp0"
if "%DATA_DIR%"=="" set DATA_DIR=data
if exist "%DATA_DIR%\orvek.db" call npm run backup && node -e "for (const name of fs.readdirSync('backups')) if (/^orvek-[\d-]{17}\.db$/.test(name) && Date.now() - fs.statSync('backups/' + name).mtimeMs > 60 * 864e5) fs.rmSync('backups/' + name)"
if exist Caddyfile.txt start /min caddy run --config Caddyfile.txt --adapter caddyfile
call npm start
pause
