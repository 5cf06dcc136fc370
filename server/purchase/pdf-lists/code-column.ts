import type { Column, ListHead } from './headings';
import { centreOf, type PageText } from './page-texts';

const code = /^(?=.*\d)[\p{L}\d][\p{L}\d./-]{0,19}$/u;
const tolerance = 1.5;

const edges: readonly ((text: PageText) => number)[] = [({ left }) => left, ({ right }) => right, centreOf];

/** The first word; narrow columns run together into one text. */
function firstWord(text: PageText): PageText {
  const [word = ''] = text.text.split(/\s/, 1);
  return { ...text, text: word, right: text.left + ((text.right - text.left) * word.length) / text.text.length };
}

function nearest(columns: readonly Column[], word: PageText): Column | undefined {
  const distance = ({ left, right }: Column): number => Math.max(0, left - word.right, word.left - right);
  return columns.toSorted((one, other) => distance(one) - distance(other))[0];
}

/**
 * Tells which texts begin with an article's code. Names that go on in a second line may begin with a number too, but only codes
 * stand exactly below each other.
 */
export function codeColumn(texts: readonly PageText[], { columns }: ListHead): (text: PageText) => boolean {
  const likely = texts.map(firstWord).filter((word) => code.test(word.text) && nearest(columns, word)?.kind === 'code');
  let best = { edge: edges[0], at: 0, count: 0 };
  for (const edge of edges)
    for (const word of likely) {
      const at = edge(word);
      const count = likely.filter((other) => Math.abs(edge(other) - at) < tolerance).length;
      if (count > best.count || (count === best.count && at < best.at)) best = { edge, at, count };
    }
  return (text) => {
    const word = firstWord(text);
    return code.test(word.text) && best.edge !== undefined && Math.abs(best.edge(word) - best.at) < tolerance;
  };
}
