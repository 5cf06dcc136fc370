/*
 * Puts named questions to a server one after another, each 25 times in a row, and sums up its
 * times as a median, while one maximum runs over all of them.
 */
import type { Visitor } from '../../server/shop-under-test.ts';
import { type Figure, median } from './figures.ts';

const rounds = 25;

/** How long the server takes for each question, by its name, and the slowest answer of all. */
export async function timeQuestions(
  visitor: Visitor,
  questions: Readonly<Record<string, string>>,
  aim: string,
): Promise<{ figures: Figure[]; slowest: number }> {
  const figures: Figure[] = [];
  let slowest = 0;
  for (const [name, path] of Object.entries(questions)) {
    const times: number[] = [];
    for (let round = 0; round < rounds; round++) {
      const started = performance.now();
      const { status } = await visitor.get(path);
      // Checked before the time is kept, so a quick refusal can't count as a fast answer.
      if (status !== 200) throw new Error(`${path} answered ${status}.`);
      times.push(performance.now() - started);
    }
    figures.push({ name, value: median(times), unit: 'ms', aim });
    slowest = Math.max(slowest, ...times);
  }
  return { figures, slowest };
}
