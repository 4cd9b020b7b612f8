/** Whether a text is a mobile number, or a landline with its area code. */
export const phoneReg = (text: string) => /^(1[3-9]\d{9}|\d{3,4}-\d{7,8}(-\d{3,4})?)$/.test(text);

/** Whether a text is the number of an ID card: 17 digits, and a digit or an X. */
export const idNumberReg = (text: string) => /^\d{17}[\dX]$/.test(text);

/** Masks a phone number: "138****0001" */
export const phoneHide = (text: string) => text.replace(/(\d{3})\d{4}(\d{4})/, '$1****$2');

/** Masks an ID card number: "1101*************4" */
export const idNumberHide = (text: string) =>
  text.length < 5 ? text : text.slice(0, 4) + '*'.repeat(13) + text.slice(-1);
