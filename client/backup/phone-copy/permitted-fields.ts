import { withheldProductFields } from '../../core/rights/guarded-fields';

/** The copy is the whole shop's: what this device may not see is taken out of each record. */
export function fieldFilter(permissions: readonly string[]): <T extends object>(record: T) => T {
  const forbidden = withheldProductFields(permissions);
  if (forbidden.size === 0) return (record) => record;
  return (record) => {
    // Records with deleted fields are slow to search, and there are fifty thousand of them.
    const permitted = {} as typeof record;
    for (const [name, value] of Object.entries(record)) {
      if (!forbidden.has(name)) Reflect.set(permitted, name, value);
    }
    return permitted;
  };
}
