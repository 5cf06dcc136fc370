import { parentPort } from 'node:worker_threads';
import type { DrawingOrder, DrawnLabels } from './draw-labels';
import { drawnOrder } from './drawn-order';

export type DrawingAnswer = { drawn: DrawnLabels } | { failure: string };

function answerTo(order: DrawingOrder): DrawingAnswer {
  try {
    return { drawn: drawnOrder(order) };
  } catch (error) {
    return { failure: error instanceof Error ? error.message : String(error) };
  }
}

parentPort?.on('message', (order: DrawingOrder) => parentPort?.postMessage(answerTo(order)));
