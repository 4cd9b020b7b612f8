/** An administrative division; townships, the fourth level, have no children. */
export interface Region {
  name: string;
  children?: Region[];
}

type Names = { [name: string]: Names } | string[];

const read = (names: Names): Region[] =>
  Array.isArray(names)
    ? names.map((name) => ({ name }))
    : Object.entries(names).map(([name, below]) => ({ name, children: read(below) }));

let tree: Region[] | undefined;

/** All regions, from provinces down. They are many, and come when they are first needed. */
export async function regionTree() {
  tree ??= read(JSON.parse((await import('@/data/regions.json?raw')).default));
  return tree;
}
