import { writeJson } from '../core/storage';

/** Throws with a message for the user. */
export function keepSetting(key: string, setting: object): void {
  if (!writeJson(key, setting)) throw new Error('这台设备的存储空间已满，设置没有保存下来');
}
