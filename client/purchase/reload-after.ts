import { connectionErrorText } from '../core/connection-errors';
import { services } from '../core/services';

/** What was written stays so when the lists can't be read afterwards: that mustn't look like a refusal. */
export async function reloadAfter(news: string, reload: () => Promise<unknown>): Promise<void> {
  services.notice(news);
  try {
    await reload();
  } catch (error) {
    services.notice(`${news}，但列表没有刷新：${connectionErrorText(error)}`, true);
  }
}
