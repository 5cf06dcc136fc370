/*
 * Runs as a worker thread: reads the one file that it was started with and posts the table back as
 * JSON bytes.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { fileMessage } from '../reading/sent-files';
import { jsonBytes } from '../requests/json-reply';
import { readPriceTable } from './read-table';

export interface TableFile {
  content: Uint8Array;
  name: string;
  sheet: number;
}

/** A `PriceTable` as JSON. */
function read({ content, name, sheet }: TableFile): Uint8Array {
  // Makes a Buffer over the same memory, where passing the array itself would copy it. The offset
  // and length keep out neighbouring bytes.
  const { buffer, byteOffset, byteLength } = content;
  const table = readPriceTable(Buffer.from(buffer, byteOffset, byteLength), sheet);
  return jsonBytes({ ...table, file_name: name });
}

parentPort?.postMessage(await fileMessage(() => read(workerData.data)));
