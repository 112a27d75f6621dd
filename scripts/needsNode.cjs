// Refuses to run with an old Node. This file is loaded first, so write it in old syntax.
const needed = require('../package.json').engines.node.replace('>=', '');
const [major, minor] = needed.split('.').map(Number);
const [ownMajor, ownMinor] = process.versions.node.split('.').map(Number);

if (ownMajor < major || (ownMajor === major && ownMinor < minor)) {
  console.error(
    'Orvek needs Node.js ' +
      needed +
      ' or newer. This is ' +
      process.versions.node +
      '.\n' +
      'Install a newer one from https://nodejs.org, then try again.',
  );
  process.exit(1);
}
