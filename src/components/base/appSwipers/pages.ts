/** Cuts a list into pages; the last may be shorter. */
export const pagesOf = <T>(entries: T[], size: number) =>
  Array.from({ length: Math.ceil(entries.length / size) }, (_, page) =>
    entries.slice(page * size, (page + 1) * size),
  );
