/*
 * Finds a browser for the tests that open the page. Only as root on a Linux with apt-get does it
 * try to install one.
 */
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Returns the path of Chromium, Chrome or Edge. If it finds none, tries to install it, or ends this program. */
export function ensureChromium() {
  const found = search();
  if (found) return found;
  if (process.platform === 'linux' && process.getuid?.() === 0 && onPath('apt-get')) {
    console.log('Installing Chromium …');
    const options = {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    };
    spawnSync('apt-get', ['update', '-qq'], options);
    spawnSync('apt-get', ['install', '-y', '-qq', 'chromium'], options);
  }
  // The exit statuses of apt-get are not looked at; whether a browser can be found now decides.
  const installed = search();
  if (installed) return installed;
  console.error('The tests of the page need Chromium, Chrome or Edge: install one, or name it in CHROMIUM.');
  process.exit(1);
}

function search() {
  // A path set by the user goes before any search and is returned unchecked.
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const places = [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    join(process.env.PROGRAMFILES ?? '', 'Google/Chrome/Application/chrome.exe'),
    join(process.env.LOCALAPPDATA ?? '', 'Google/Chrome/Application/chrome.exe'),
    join(process.env['PROGRAMFILES(X86)'] ?? '', 'Microsoft/Edge/Application/msedge.exe'),
  ];
  // Programs on the PATH win over the fixed places. Without either, the result is undefined.
  return (
    ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'].map(onPath).find(Boolean) ??
    places.find((place) => existsSync(place))
  );
}

/**
 * Returns the full path from the first folder of PATH that holds the program, skipping empty
 * entries.
 */
function onPath(program) {
  const folder = (process.env.PATH ?? '').split(delimiter).find((path) => path && existsSync(join(path, program)));
  return folder && join(folder, program);
}
