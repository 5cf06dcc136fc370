import { parentPort, workerData } from 'node:worker_threads';
import { type ReadList, readList, UnreadableList } from './read-list';

export type PdfMessage = { pagesRead: number; pageCount: number } | { list: ReadList } | { failure: string };

const tell = (message: PdfMessage): void => parentPort?.postMessage(message);

try {
  tell({ list: await readList(workerData.data, (pagesRead, pageCount) => tell({ pagesRead, pageCount })) });
} catch (error) {
  // Any file may come, and a reader stumbles over each in its own way.
  const unreadable = '这份 PDF 有些内容读不了，请向供应商要另一份，或用浏览器打开后重新打印成 PDF。';
  tell({ failure: error instanceof UnreadableList ? error.message : unreadable });
}
