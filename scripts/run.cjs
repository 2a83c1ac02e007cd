// Runs one of the scripts, if this is a version of Node.js that can. Written in words that very old
// ones understand, too.
var path = require('path');
var wanted = require('../package.json').engines.node.replace('>=', '');

/** @param {string} version */
function numberOf(version) {
  var parts = version.split('.');
  return Number(parts[0]) * 1000 + Number(parts[1]);
}

if (numberOf(process.versions.node) < numberOf(wanted)) {
  console.error(
    'Tavolen needs Node.js ' +
      wanted +
      ' or newer, and this is ' +
      process.versions.node +
      '. Get a newer one from https://nodejs.org, then try again.',
  );
  process.exit(1);
}

var script = path.join(__dirname, process.argv[2] + '.mjs');
process.argv.splice(1, 2, script);
import(require('url').pathToFileURL(script).href);
