import { readText, removeStored, storedKeys, writeText } from '../../core/storage';
import { isOfSameScope, recordPrefix, type TextStorage } from './records';

const noRoom = '本机存储空间不足，上次备份仍保留';

/** Rights change, and copies under earlier ones are never read again: when there is no room, they go. */
function makeRoom(key: string): boolean {
  const others = storedKeys(recordPrefix).filter((kept) => !isOfSameScope(kept, key));
  for (const other of others) removeStored(other);
  return others.length > 0;
}

export const deviceStorage: TextStorage = {
  read: (key) => readText(key) || null,
  write(key, text) {
    if (!writeText(key, text) && !(makeRoom(key) && writeText(key, text))) throw new Error(noRoom);
  },
  remove: (key) => removeStored(key),
};

/** For browsers, which others use too. */
export const noStorage: TextStorage = { read: () => null, write: () => {}, remove: () => {} };
