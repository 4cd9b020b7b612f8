/** An administrative division, with its official code; counties, the third level, have no children. */
export interface Region {
  code: string;
  name: string;
  children?: Region[];
}

let tree: Region[] | undefined;

/** All regions, from provinces down. They are many, and come when they are first needed. */
export async function regionTree() {
  tree ??= JSON.parse((await import('@/data/regions.json?raw')).default) as Region[];
  return tree;
}

/** A region of any size with all that it lies in, from the province down; empty for a code that there isn't. */
export function regionAt(tree: Region[], code: number | string) {
  const path: Region[] = [];
  // A code begins with those of the levels above.
  for (let below: Region[] | undefined = tree; below; below = path.at(-1)!.children) {
    const region = below.find((one) => String(code).startsWith(one.code));
    if (!region) return [];
    path.push(region);
    if (region.code === String(code)) return path;
  }
  return [];
}

/** The same for a county alone. */
export function countyAt(tree: Region[], code: number | string) {
  const path = regionAt(tree, code);
  return path.at(-1)?.children ? [] : path;
}

/** Levels that only sort what lies below them, as within Beijing. */
export const isNameless = ({ name }: Region) => /^(市辖区|县|.*直辖县级行政区划)$/.test(name);

/** The city that a county lies in, which may be a province of its own; some counties lie in none. */
export function cityOf([province, city, county]: Region[]) {
  if (!county || !isNameless(city!)) return county && city;
  return province!.name.endsWith('市') ? province : undefined;
}

/** The regions as people write them: "北京市东城区". */
export const regionText = (path: Region[]) =>
  [...new Set(path.filter((region) => !isNameless(region)).map(({ name }) => name))].join('');
