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

/** A county with all that it lies in, from the province down; empty for a code that there isn't. */
export function countyAt(tree: Region[], code: number | string) {
  const path: Region[] = [];
  // A code begins with those of the levels above.
  for (let below: Region[] | undefined = tree; below; below = path.at(-1)!.children) {
    const region = below.find((one) =>
      one.children ? String(code).startsWith(one.code) : one.code === String(code),
    );
    if (!region) return [];
    path.push(region);
  }
  return path;
}

/** Levels that only sort what lies below them, as within Beijing. */
export const isNameless = ({ name }: Region) => /^(市辖区|县|.*直辖县级行政区划)$/.test(name);

/** The regions as people write them: "北京市东城区". */
export const regionText = (path: Region[]) =>
  [...new Set(path.filter((region) => !isNameless(region)).map(({ name }) => name))].join('');
