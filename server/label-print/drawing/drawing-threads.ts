import type { Id } from '../../../contract/values';
import { KeptThreads, TooMuch } from '../../reading/kept-threads';
import { invalidInput } from '../../requests/errors';
import type { DrawingOrder, DrawnLabels } from './draw-labels';
import type { DrawingAnswer } from './drawing-thread';

/** One person has one of them: even two with five hundred labels each leave one to whoever wants a single label. */
const limits = { threads: 3, ofOne: 1, memory: { maxOldGenerationSizeMb: 700 } };
/** What is printed has been previewed, mostly while the computer had less to do. */
const longestMs = { preview: 60_000, print: 2 * 60_000 };
export type DrawingUse = keyof typeof longestMs;

export class DrawingThreads {
  private readonly threads = new KeptThreads<DrawingOrder, DrawingAnswer>(
    new URL('./drawing-thread.ts', import.meta.url),
    limits,
  );

  async draw(asker: Id, order: DrawingOrder, use: DrawingUse): Promise<DrawnLabels> {
    const answer = await this.threads.ask(asker, order, longestMs[use]).catch((error: unknown) => {
      if (!(error instanceof TooMuch)) throw error;
      throw invalidInput('价签太多或太复杂，没有画完。请减少商品，或简化价签模板。');
    });
    if ('drawn' in answer) return answer.drawn;
    throw invalidInput(answer.failure);
  }

  /** The order is for practice: whatever is wrong with it, its print will say. */
  keepReady(asker: Id, order: DrawingOrder): void {
    if (this.threads.keepsOneReady() || this.threads.countOf(asker) > 0) return;
    this.draw(asker, order, 'preview').catch(() => undefined);
  }
}
