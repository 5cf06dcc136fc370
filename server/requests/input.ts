import type { FastifyRequest } from 'fastify';
import { invalidInput } from './errors';

interface TextLimits {
  min?: number;
  max?: number;
  pattern?: RegExp;
  /** Said when the text doesn't fit. */
  message?: string;
}

interface NumberLimits {
  min?: number;
  max?: number;
  message?: string;
}

/** Else "0x10" would be a price of 16. Each digit has one place only: were there two, a long text would take hours. */
const decimal = /^\s*[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?\s*$/i;

/**
 * What a request says, read field by field: `fieldsOf(request.body).text('name')`. A missing or unfit field refuses
 * the request and names itself. Numbers and flags may also be written as text, as in a query. Whoever takes
 * `Fields<keyof UnitOrderRequest>` can read no other names than the contract has.
 */
export class Fields<Name extends string = string> {
  constructor(readonly values: Readonly<Record<string, unknown>>) {}

  has(name: Name): boolean {
    const value = this.values[name];
    return value !== undefined && value !== null;
  }

  without(names: readonly string[]): Fields {
    return new Fields(Object.fromEntries(Object.entries(this.values).filter(([name]) => !names.includes(name))));
  }

  /** Trimmed; must not be empty unless `min` is 0. */
  text(name: Name, { min = 1, max = 500, pattern, message }: TextLimits = {}): string {
    const value = this.values[name];
    // Databases and printers take a NUL for the end of the text.
    const text =
      typeof value === 'string'
        ? value.replaceAll('\0', '').trim()
        : typeof value === 'number'
          ? String(value)
          : undefined;
    if (text === undefined || text.length < min || text.length > max || (pattern && !pattern.test(text)))
      throw invalidInput(message ?? `请检查“${name}”的内容。`, name);
    return text;
  }

  optionalText(name: Name, limits: TextLimits = {}): string | undefined {
    return this.has(name) && this.values[name] !== '' ? this.text(name, limits) : undefined;
  }

  /** For records that have to be kept whatever somebody has written: empty, blank and too long are all the same to them. */
  keptText(name: Name, longest = 500): string {
    return this.has(name) ? this.text(name, { min: 0, max: Number.POSITIVE_INFINITY }).slice(0, longest) : '';
  }

  /** As it was sent, for passwords. */
  secret(name: Name, message = '请输入密码。'): string {
    const value = this.values[name];
    if (typeof value !== 'string' || value === '' || value.length > 1000) throw invalidInput(message, name);
    return value;
  }

  number(name: Name, { min = -1e15, max = 1e15, message }: NumberLimits = {}): number {
    const value = this.values[name];
    const number = typeof value === 'string' && decimal.test(value) ? Number(value) : value;
    if (typeof number !== 'number' || !Number.isFinite(number) || number < min || number > max)
      throw invalidInput(message ?? `“${name}”必须是有效的数字。`, name);
    return number;
  }

  whole(name: Name, limits: NumberLimits = {}): number {
    const number = this.number(name, limits);
    if (!Number.isSafeInteger(number)) throw invalidInput(limits.message ?? `“${name}”必须是整数。`, name);
    return number;
  }

  optionalWhole(name: Name, limits: NumberLimits = {}): number | undefined {
    return this.has(name) && this.values[name] !== '' ? this.whole(name, limits) : undefined;
  }

  optionalNumber(name: Name, limits: NumberLimits = {}): number | undefined {
    return this.has(name) && this.values[name] !== '' ? this.number(name, limits) : undefined;
  }

  /** False when absent. */
  flag(name: Name): boolean {
    const value = this.values[name];
    if (value === undefined || value === null || value === false || value === 'false' || value === '0') return false;
    if (value === true || value === 'true' || value === '1') return true;
    throw invalidInput(`“${name}”必须是是或否。`, name);
  }

  oneOf<Choice extends string>(name: Name, choices: readonly Choice[], message?: string): Choice {
    const value = this.values[name];
    const choice = choices.find((candidate) => candidate === value);
    if (choice === undefined) throw invalidInput(message ?? `“${name}”不在可选范围内。`, name);
    return choice;
  }

  record(name: Name): Fields {
    const value = this.values[name];
    if (!isRecord(value)) throw invalidInput(`请检查“${name}”的内容。`, name);
    return new Fields(value);
  }

  /** A list of records. */
  records(name: Name, max = 5000): Fields[] {
    return this.list(name, max).map((value) => {
      if (!isRecord(value)) throw invalidInput(`请检查“${name}”的内容。`, name);
      return new Fields(value);
    });
  }

  texts(name: Name, max = 5000): string[] {
    return this.list(name, max).map((value) => {
      if (typeof value !== 'string') throw invalidInput(`请检查“${name}”的内容。`, name);
      return value;
    });
  }

  private list(name: Name, max: number): unknown[] {
    const value = this.values[name];
    if (!Array.isArray(value) || value.length > max) throw invalidInput(`请检查“${name}”的内容。`, name);
    return value;
  }
}

/** Reads a request's body, query or path parameters; nothing sent counts as an empty record. */
export function fieldsOf(source: unknown): Fields {
  if (source === undefined || source === null) return new Fields({});
  if (!isRecord(source)) throw invalidInput('请求内容的格式不正确。');
  return new Fields(source);
}

/** The number in an address such as /lists/:id. */
export const idOf = ({ params }: FastifyRequest): number => fieldsOf(params).whole('id', { min: 1 });

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
