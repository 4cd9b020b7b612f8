import type { FormulaPart } from './formField';

/**
 * Calculates an operator's formula: numbers, fields by their keys, "+", "-", "*", "/" and brackets. The result is
 * undefined if the formula is wrong, a field is empty, or it divides by 0.
 */
export function evaluate(formula: FormulaPart[], valueOf: (key: string) => number | undefined) {
  const pieces = formula.flatMap(({ type, label, key, value }): (string | number | undefined)[] => {
    if (type === 'operation') return [label.trim()];
    return [key ? valueOf(key) : Number(value ?? label)];
  });
  /** The position of the next piece. The functions below read one part of the formula each, and move on. */
  let at = 0;

  function operand(): number {
    const piece = pieces[at++];
    if (piece === '-') return -operand();
    if (piece !== '(') return typeof piece === 'number' ? piece : NaN;
    const inside = sum();
    return pieces[at++] === ')' ? inside : NaN;
  }
  function product() {
    let result = operand();
    while (pieces[at] === '*' || pieces[at] === '/') {
      const isTimes = pieces[at++] === '*';
      const next = operand();
      result = isTimes ? result * next : result / next;
    }
    return result;
  }
  function sum(): number {
    let result = product();
    while (pieces[at] === '+' || pieces[at] === '-') {
      const isPlus = pieces[at++] === '+';
      const next = product();
      result = isPlus ? result + next : result - next;
    }
    return result;
  }

  const result = sum();
  return at === pieces.length && Number.isFinite(result) ? result : undefined;
}
