import type { SortedReportReply } from '../published';

/** The server gives no more at once. */
export const rowsAtOnce = 500;
const readsAtOnce = 3;

const messages = {
  changed: '读取期间有新的销售，请重新查询',
  unreadable: '服务器的回复无法读取，请重新查询',
  incomplete: '查询结果不完整，请重新查询',
};

type ReadPage<Reply> = (page: number) => Promise<Reply>;

/** The rows of all pages, in the server's order. Fails when the list has changed in the meantime. */
export async function readAllPages<Reply extends SortedReportReply>(read: ReadPage<Reply>): Promise<Reply['items']> {
  const first = await read(1);
  const { total, page_size: size } = first;
  if (!(Number.isFinite(total) && total >= 0 && size > 0)) throw new Error(messages.unreadable);
  const pages = [first];
  const count = Math.max(1, Math.ceil(total / size));
  let next = 2;
  const readOn = async (): Promise<void> => {
    while (next <= count) {
      const number = next++;
      const page = await read(number);
      if (page.total !== total || page.page !== number || page.page_size !== size) throw new Error(messages.changed);
      pages[number - 1] = page;
    }
  };
  await Promise.all(Array.from({ length: readsAtOnce }, readOn));
  const items = pages.flatMap((page) => page.items);
  if (items.length !== total) throw new Error(messages.incomplete);
  return items;
}
