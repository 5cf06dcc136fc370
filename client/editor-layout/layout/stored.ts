import { isRecord } from '../../core/json-record';
import { currentUser } from '../../core/rights/scoped-identity';
import { readText, writeJson } from '../../core/storage';
import type { EditorLayoutRecord } from '../services';
import { normalize, preset } from './model';

/** The layout that each account has on this phone. */

interface StoredLayout extends EditorLayoutRecord {
  /** The user's own, for when he comes back to it from a preset. */
  custom_layout?: EditorLayoutRecord;
}

export function layoutKey(): string {
  const user = currentUser();
  return `varno-editor-layout-v1:${user?.id || user?.user_number || 'local'}`;
}

function storedRecord(): Record<string, unknown> {
  const stored: unknown = JSON.parse(readText(layoutKey()) || '{}');
  return isRecord(stored) ? stored : {};
}

export function readLayout(): EditorLayoutRecord {
  try {
    const stored = storedRecord();
    const layout = normalize(stored);
    // It belongs to a way of buying that has been switched off.
    if (stored.preset === 'usd' && stored.enabled !== true && !writeJson(layoutKey(), layout))
      return preset('complete');
    return layout;
  } catch {
    return preset('complete');
  }
}

export function readOwnLayout(): EditorLayoutRecord | null {
  try {
    const { custom_layout: own } = storedRecord();
    return isRecord(own) && !Array.isArray(own) ? normalize({ ...own, enabled: true, preset: 'own' }) : null;
  } catch {
    return null;
  }
}

/** Answers whether it was kept. */
export const writeLayout = (layout: StoredLayout): boolean => writeJson(layoutKey(), layout);
