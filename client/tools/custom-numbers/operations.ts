/*
 * The four operations with their signs and names, in one list that serves both the menu and the
 * lookup by operation.
 */
import type { CustomCalculatorOperation } from '../services';

interface NamedOperation {
  readonly op: CustomCalculatorOperation;
  readonly symbol: string;
  readonly name: string;
}

/** In the order of their menu. */
export const customCalculatorOperations: readonly NamedOperation[] = [
  { op: 'add', symbol: '＋', name: '加法' },
  { op: 'subtract', symbol: '－', name: '减法' },
  { op: 'multiply', symbol: '×', name: '乘法' },
  { op: 'divide', symbol: '÷', name: '除法' },
];

/**
 * Empty texts instead of undefined, so callers can read the name without a check.
 */
const unknown: Omit<NamedOperation, 'op'> = { symbol: '', name: '' };

export const namedOperation = (op: CustomCalculatorOperation): Omit<NamedOperation, 'op'> =>
  customCalculatorOperations.find((operation) => operation.op === op) ?? unknown;
