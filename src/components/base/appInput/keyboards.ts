/**
 * The app's own types of text fields, with the attributes that choose the phone's keyboard. `number` replaces HTML's
 * type of that name: the field stays a text field.
 */
const fieldTypes: Record<string, Record<string, string>> = {
  /** An amount, which may have decimals. */
  digit: { inputmode: 'decimal' },
  number: { inputmode: 'numeric' },
  // The numbers of some ID cards end with an X.
  idcard: { inputmode: 'text' },
  /**
   * The number of a mobile phone, not of a landline. `data-takes` tells everyPage/typing.ts to clean pasted numbers.
   */
  mobile: { type: 'tel', inputmode: 'numeric', 'data-takes': 'mobile' },
};

/** Whether a field's text is never stored on the phone: ID card numbers, passwords and SMS codes. */
export const isSecret = (type?: string, autocomplete?: unknown) =>
  type === 'password' || type === 'idcard' || autocomplete === 'one-time-code';

/** The attributes of a field for a type of this list, or for one of HTML's own types, such as "password". */
export const keyboardOf = (type?: string) => (type ? (fieldTypes[type] ?? { type }) : {});
