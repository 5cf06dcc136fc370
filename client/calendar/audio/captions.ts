import type { CaptionCue } from '../services';
import { rawCues } from './narration';

const longestPause = 0.8;
const longestSpan = 8;
const longestLine = 18;
const endsSentence = /[。？！][”」]?$/;
const phraseMark = /[，。？]/;

/** Phrases become lines that can be read in one look; sentences are never joined. */
export function mergeCues(phrases: readonly CaptionCue[]): readonly CaptionCue[] {
  const lines: CaptionCue[] = [];
  for (const { start, end, text } of phrases) {
    const plain = text.replace(/[，,]/g, '');
    const last = lines.at(-1);
    if (last && belongTogether(last, { start, end, text: plain })) {
      lines[lines.length - 1] = { ...last, end, text: last.text + plain };
    } else lines.push({ start, end, text: plain });
  }
  return lines;
}

/** Differences of hundredths, so that a bound that is just met counts as met. */
const seconds = (from: number, to: number): number => Math.round((to - from) * 100) / 100;

const belongTogether = (line: CaptionCue, next: CaptionCue): boolean =>
  !endsSentence.test(line.text) &&
  seconds(line.end, next.start) <= longestPause &&
  seconds(line.start, next.end) <= longestSpan &&
  line.text.length + next.text.length <= longestLine;

export const cues = mergeCues(rawCues);

export const cueIndexAt = (time: number): number => cues.findIndex(({ start, end }) => start <= time && time < end);

/** Cuts after phrase marks, and what is still too long at its length; a mark never stands alone. */
export function splitCaptionText(text: string | null | undefined, longest = 12): string[] {
  const phrases = (text ?? '').match(/[^，。？]*[，。？]|[^，。？]+/g) ?? [];
  return phrases.flatMap((phrase) => cutPhrase([...phrase], longest));
}

function cutPhrase(characters: readonly string[], longest: number): string[] {
  const pieces: string[] = [];
  const endsWithMark = phraseMark.test(characters.at(-1) ?? '');
  let rest = characters;
  while (rest.length > longest) {
    const leavesMarkAlone = endsWithMark && rest.length === longest + 1;
    const length = Math.max(1, leavesMarkAlone ? longest - 1 : longest);
    pieces.push(rest.slice(0, length).join(''));
    rest = rest.slice(length);
  }
  return [...pieces, rest.join('')];
}

/** Each piece lasts as long as its share of the text. */
export function expandTimedCues(timed: readonly CaptionCue[]): CaptionCue[] {
  return timed.flatMap(({ start, end, text }) => {
    const pieces = splitCaptionText(text);
    const perCharacter = Math.max(0, end - start) / (pieces.join('').length || 1);
    let from = start;
    return pieces.map((piece, index) => {
      const to = index === pieces.length - 1 ? end : from + perCharacter * piece.length;
      const cue = { start: from, end: to, text: piece };
      from = to;
      return cue;
    });
  });
}
