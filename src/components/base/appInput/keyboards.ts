/** The app's own field types, with the attributes that choose the phone's keyboard. */
const fieldTypes: Record<string, Record<string, string>> = {
  /** An amount. */
  digit: { inputmode: 'decimal' },
  number: { inputmode: 'numeric' },
  // The numbers of some ID cards end with an X.
  idcard: { inputmode: 'text' },
  /** A mobile phone's number, which can receive text messages: no landline. */
  mobile: { type: 'tel', inputmode: 'numeric', 'data-takes': 'mobile' },
};

/** Whether a field's text is never stored on the phone: ID card numbers, passwords and SMS codes. */
export const isSecret = (type?: string, autocomplete?: unknown) =>
  type === 'password' || type === 'idcard' || autocomplete === 'one-time-code';

export const keyboardOf = (type?: string) => (type ? (fieldTypes[type] ?? { type }) : {});
