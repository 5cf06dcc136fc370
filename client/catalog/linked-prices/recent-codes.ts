/*
 * Keeps a short list of codes for each scope, in memory and in device storage. The first read of a
 * scope comes from storage and later ones from memory, while a write replaces both. Each list
 * passes the same filter, so blank, overlong and repeated codes drop out.
 */
import { isRecord } from '../../core/json-record';
import { readJson, writeJson } from '../../core/storage';
import { usageScope } from './field';

/** The codes used last, newest first, as this device knows them for each database and account. */

export const longestCode = 128;
const mostCodes = 5;
const known = new Map<string, readonly string[]>();

const keyOf = (scope: string): string => `varnoSimilarCodes:v1:${encodeURIComponent(scope)}`;

const isUsable = (code: unknown): code is string =>
  typeof code === 'string' && code.trim() !== '' && code.length <= longestCode;

/**
 * A Set keeps the first of equal codes, so a used code put in front moves up: B, A, B gives B, A.
 */
const newest = (codes: readonly unknown[]): string[] => [...new Set(codes.filter(isUsable))].slice(0, mostCodes);

/** Of a reply or a stored list. */
export function codesIn(entries: unknown): string[] {
  return Array.isArray(entries) ? newest(entries.map((entry: unknown) => isRecord(entry) && entry.code)) : [];
}

export function recentCodes(): readonly string[] {
  const scope = usageScope();
  if (!scope) return [];
  const codes = known.get(scope) ?? codesIn(readJson(keyOf(scope)));
  known.set(scope, codes);
  return codes;
}

export function keepRecentCodes(scope: string, codes: readonly string[]): void {
  // A reply for a scope that was left meanwhile is dropped.
  if (scope !== usageScope()) return;
  const kept = newest(codes);
  known.set(scope, kept);
  const entries = kept.map((code) => ({ code }));
  writeJson(keyOf(scope), entries);
}
