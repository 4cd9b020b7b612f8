/*
 * Answers a random whole number below 10,000 as four digits, so 42 becomes "0042".
 */
import { randomInt } from 'node:crypto';
import { own } from '../base/own';

own('/code/getCode', () => String(randomInt(10_000)).padStart(4, '0'));
