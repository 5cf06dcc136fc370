/*
 * Turns an unknown answer into a release, or into null if a required field fails. Platform,
 * version, code, size and hash are required; notes and history are optional and are filtered and
 * shortened instead. The result is built field by field, so unexpected fields don't pass through.
 */
import { type AndroidRelease, releasePaths } from '../../../contract/release';
import { isRecord } from '../../core/json-record';

const longestNote = 1000;
const mostNotes = 20;
const mostEarlier = 50;

export const isReleaseVersion = (value: unknown): value is string =>
  typeof value === 'string' && /^\d+\.\d+\.\d+$/.test(value);

/**
 * Numbers in text form fail as well, since nothing is converted before the test.
 */
const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 1;

/** Nothing that isn't complete may be installed: what the app or the server says counts only as a whole. */
export function readRelease(source: unknown): AndroidRelease | null {
  if (!isRecord(source) || source.platform !== 'android') return null;
  const { version_name, version_code, size, sha256, released_at, release_notes, release_history } = source;
  if (!isReleaseVersion(version_name) || !isCount(version_code) || !isCount(size)) return null;
  if (typeof sha256 !== 'string' || !/^[0-9a-f]{64}$/i.test(sha256)) return null;
  return {
    platform: 'android',
    version_name,
    version_code,
    size,
    sha256,
    released_at: String(released_at ?? ''),
    // Whoever answers, packages come from one place only.
    download_url: releasePaths.androidPackage,
    release_notes: readNotes(release_notes),
    release_history: readHistory(release_history),
  };
}

function readNotes(notes: unknown): string[] {
  if (!Array.isArray(notes)) return [];
  // Unusable notes go before the cut, so they take up none of the 20 places.
  return notes
    .flatMap((note: unknown) => (typeof note === 'string' && note.trim()) || [])
    .slice(0, mostNotes)
    .map((note) => note.slice(0, longestNote));
}

function readHistory(history: unknown): AndroidRelease['release_history'] {
  if (!Array.isArray(history)) return [];
  return history
    .flatMap((entry: unknown) => {
      // An earlier release needs only a proper version; without notes it stays, with an empty
      // list.
      if (!isRecord(entry) || !isReleaseVersion(entry.version_name)) return [];
      return { version_name: entry.version_name, release_notes: readNotes(entry.release_notes) };
    })
    .slice(0, mostEarlier);
}
