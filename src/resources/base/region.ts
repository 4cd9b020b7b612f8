/** An administrative division, with its official code; counties, the third level, have no children. */
export interface Region {
  code: string;
  name: string;
  children?: Region[];
}

let tree: Region[] | undefined;

/** All regions, from provinces down. The file is large, so it is loaded at its first use. */
export async function regionTree() {
  tree ??= JSON.parse((await import('@/data/regions.json?raw')).default) as Region[];
  return tree;
}

/** The path to a region, from its province down to itself; empty for an unknown code. */
export function regionAt(tree: Region[], code: number | string) {
  const path: Region[] = [];
  // A region's code begins with the codes of the levels above it.
  for (let below: Region[] | undefined = tree; below; below = path.at(-1)!.children) {
    const region = below.find((one) => String(code).startsWith(one.code));
    if (!region) return [];
    path.push(region);
    if (region.code === String(code)) return path;
  }
  return [];
}

/** The path to a county; empty for other regions. */
export function countyAt(tree: Region[], code: number | string) {
  const path = regionAt(tree, code);
  return path.at(-1)?.children ? [] : path;
}

/** Levels that only group the counties below them, such as "市辖区" in Beijing: addresses leave them out. */
export const isNameless = ({ name }: Region) => /^(市辖区|县|.*直辖县级行政区划)$/.test(name);

/** The city of a county. It is the province for cities like Beijing, and undefined for counties outside of any city. */
export function cityOf([province, city, county]: Region[]) {
  if (!county) return;
  if (!isNameless(city!)) return city;
  return province!.name.endsWith('市') ? province : undefined;
}

/** A region's path as addresses write it, each name once: "北京市东城区". */
export const regionText = (path: Region[]) =>
  [...new Set(path.filter((region) => !isNameless(region)).map(({ name }) => name))].join('');
