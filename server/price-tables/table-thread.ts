import { parentPort, workerData } from 'node:worker_threads';
import { Refusal } from '../requests/errors';
import { jsonBytes } from '../requests/json-reply';
import { readPriceTable } from './read-table';

export interface TableFile {
  content: Uint8Array;
  name: string;
  sheet: number;
}

export type TableMessage = { table: Uint8Array } | { refusal: Pick<Refusal, 'status' | 'reply'> } | 'unreadable';

function answer({ content, name, sheet }: TableFile): TableMessage {
  try {
    const { buffer, byteOffset, byteLength } = content;
    const table = readPriceTable(Buffer.from(buffer, byteOffset, byteLength), sheet);
    return { table: jsonBytes({ ...table, file_name: name }) };
  } catch (error) {
    if (error instanceof Refusal) return { refusal: { status: error.status, reply: error.reply } };
    // Any file may come, and a reader stumbles over each in its own way.
    return 'unreadable';
  }
}

parentPort?.postMessage(answer(workerData.data));
