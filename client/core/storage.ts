/** Device storage that never throws: a full or forbidden store counts as empty. */
function area(kind: 'local' | 'session'): Storage | null {
  try {
    return kind === 'local' ? window.localStorage : window.sessionStorage;
  } catch {
    return null;
  }
}

export function readText(key: string, kind: 'local' | 'session' = 'local'): string {
  try {
    return area(kind)?.getItem(key) ?? '';
  } catch {
    return '';
  }
}

/** Answers whether the value was kept. */
export function writeText(key: string, value: string, kind: 'local' | 'session' = 'local'): boolean {
  try {
    const store = area(kind);
    store?.setItem(key, value);
    return Boolean(store);
  } catch {
    return false;
  }
}

export function removeStored(key: string, kind: 'local' | 'session' = 'local'): void {
  try {
    area(kind)?.removeItem(key);
  } catch {
    // nothing is kept there
  }
}

/** Of everything that is kept under names that begin so. */
export function storedKeys(prefix: string): string[] {
  try {
    return Object.keys(area('local') ?? {}).filter((key) => key.startsWith(prefix));
  } catch {
    return [];
  }
}

/** The stored record, or null when it is missing or unreadable. */
export function readJson(key: string, kind: 'local' | 'session' = 'local'): unknown {
  const text = readText(key, kind);
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

export function writeJson(key: string, value: unknown, kind: 'local' | 'session' = 'local'): boolean {
  return writeText(key, JSON.stringify(value), kind);
}
