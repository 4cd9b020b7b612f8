/** The looks that the mall's operator can choose from: key, main colour, second colour. */
export const themes = {
  'classic-red': ['a', '#ff4544', '#f39800'],
  'fresh-green': ['b', '#0e8f50', '#f39800'],
} as const;
