import type { FormulaPart } from './formField';

/**
 * Calculates an operator's formula: numbers, fields by their keys, "+", "-", "*", "/" and brackets. The result is
 * undefined if the formula is wrong, a field is empty, or it divides by 0.
 */
export function evaluate(formula: FormulaPart[], valueOf: (key: string) => number | undefined) {
  /** Operators and brackets as texts, and numbers; undefined for an empty field. */
  const tokens = formula.map(({ type, label, key, value }): string | number | undefined => {
    if (type === 'operation') return label.trim();
    // Without a `value`, the number is in the label.
    return key ? valueOf(key) : Number(value ?? label);
  });
  /** The index of the next token. Each function below reads a part of the formula, and moves the index behind it. */
  let index = 0;

  /** Reads a number, "-" with an operand, or a sum in brackets. An error in the formula makes all results NaN. */
  function operand(): number {
    const token = tokens[index++];
    if (token === '-') return -operand();
    if (token !== '(') return typeof token === 'number' ? token : NaN;
    const inside = sum();
    return tokens[index++] === ')' ? inside : NaN;
  }
  /** Reads operands that are joined by "*" and "/". */
  function product() {
    let result = operand();
    while (tokens[index] === '*' || tokens[index] === '/') {
      const isTimes = tokens[index++] === '*';
      const next = operand();
      result = isTimes ? result * next : result / next;
    }
    return result;
  }
  /** Reads products that are joined by "+" and "-". */
  function sum(): number {
    let result = product();
    while (tokens[index] === '+' || tokens[index] === '-') {
      const isPlus = tokens[index++] === '+';
      const next = product();
      result = isPlus ? result + next : result - next;
    }
    return result;
  }

  const result = sum();
  const isReadToEnd = index === tokens.length;
  return isReadToEnd && Number.isFinite(result) ? result : undefined;
}
