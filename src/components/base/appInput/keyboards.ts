/** What a field can take beside what browsers know as its type, and the keyboard that has it. */
const keyboards: Record<string, Record<string, string>> = {
  /** An amount. */
  digit: { inputmode: 'decimal' },
  number: { inputmode: 'numeric' },
  // Some end with an X.
  idcard: { inputmode: 'text' },
  /** Of a phone that gets text messages: no landline. */
  mobile: { type: 'tel', inputmode: 'numeric', 'data-takes': 'mobile' },
};

/** Numbers of ID cards, passwords and codes are kept nowhere on the phone. */
export const isSecret = (type?: string, autocomplete?: unknown) =>
  type === 'password' || type === 'idcard' || autocomplete === 'one-time-code';

export const keyboardOf = (type?: string) => (type ? (keyboards[type] ?? { type }) : {});
