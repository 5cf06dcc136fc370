import { SentFileReader } from '../reading/sent-files';
import { invalidInput } from '../requests/errors';
import type { TableFile } from './table-thread';

/** Answers a `PriceTable` as JSON. */
export const tableReader = (): SentFileReader<TableFile> =>
  new SentFileReader(new URL('./table-thread.ts', import.meta.url), () =>
    invalidInput('读不了这个文件。请用 Excel 打开它，另存为 .xlsx 后再上传。', 'file'),
  );
