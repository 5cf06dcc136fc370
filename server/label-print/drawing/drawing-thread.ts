/*
 * Runs in a worker thread: each message is an order, and the reply holds either the drawn labels
 * or the failure's text, so a failed order still gets an answer.
 */
import { parentPort } from 'node:worker_threads';
import type { DrawingOrder, DrawnLabels } from './draw-labels';
import { drawnOrder } from './drawn-order';

export type DrawingAnswer = { drawn: DrawnLabels } | { failure: string };

async function answerTo(order: DrawingOrder): Promise<DrawingAnswer> {
  try {
    return { drawn: await drawnOrder(order) };
  } catch (error) {
    return { failure: error instanceof Error ? error.message : String(error) };
  }
}

parentPort?.on('message', async (order: DrawingOrder) => parentPort?.postMessage(await answerTo(order)));
