// Fails if the scripts that a phone loads before it shows the home tab are larger than LIMIT.
import { readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';

/** In bytes, gzipped. */
const LIMIT = 90_400;
const manifest = JSON.parse(readFileSync('dist/.vite/manifest.json', 'utf8'));

const startFiles = new Set();
function addWithImports(name) {
  if (startFiles.has(name)) return;
  startFiles.add(name);
  manifest[name].imports?.forEach(addWithImports);
}
addWithImports('index.html');
// Loads in parallel with the first screen; its imports delay that screen's pictures.
addWithImports('src/everyPage/heedPeople.ts');

const size = [...startFiles]
  .map((name) => gzipSync(readFileSync(`dist/${manifest[name].file}`)).length)
  .reduce((sum, bytes) => sum + bytes);
console.log(
  `Scripts before the home tab: ${(size / 1000).toFixed(1)} kB gzipped, of ${LIMIT / 1000} at most`,
);
if (size > LIMIT) process.exit(1);
