/** Rules, one a line. */
export const numbered = (...rules: string[]) =>
  `<ol>${rules.map((rule) => `<li>${rule}</li>`).join('')}</ol>`;
