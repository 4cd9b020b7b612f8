// What a phone fetches before the home tab is there, measured in scripts: it must stay small for good.
import { readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';

const LIMIT = 90_400;
const manifest = JSON.parse(readFileSync('dist/.vite/manifest.json', 'utf8'));

const needed = new Set();
function need(name) {
  if (needed.has(name)) return;
  needed.add(name);
  manifest[name].imports?.forEach(need);
}
need('index.html');
// It is fetched beside the first screen, and what it needs comes before that screen's pictures.
need('src/everyPage/heedPeople.ts');

const size = [...needed]
  .map((name) => gzipSync(readFileSync(`dist/${manifest[name].file}`)).length)
  .reduce((sum, bytes) => sum + bytes);
console.log(
  `Scripts before the home tab: ${(size / 1000).toFixed(1)} kB gzipped, of ${LIMIT / 1000} at most`,
);
if (size > LIMIT) process.exit(1);
