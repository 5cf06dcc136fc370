import type { ReferenceSettings } from '../../../contract/price-sharing';
import { connectionErrorText } from '../../core/connection-errors';
import { services } from '../../core/services';

export const put = (path: string, body: ReferenceSettings | { enabled: boolean }): Promise<unknown> =>
  services.api(path, { method: 'PUT', json: body });

/** After an accepted change: what fails here says nothing about the change. */
export async function readAnew(read: () => Promise<unknown>): Promise<void> {
  try {
    await read();
  } catch (error) {
    services.notice(`设置已保存，但没有读到最新内容：${connectionErrorText(error)}`, true);
  }
}
