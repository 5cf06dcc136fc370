import { searchable } from './words';

/**
 * The different words of a shop's products, each with a number. There are far fewer of them than products: what a search
 * asks for is looked for in here, and a product only tells the numbers of its words.
 */
export class Vocabulary {
  /** Under the word as it is searched, and under every way in which it is written. */
  private readonly numbers = new Map<string, number>();
  /** All words, one a line: a long text is searched many times faster than as many short ones. */
  private text = '';
  /** Where the line of each word ends. */
  private readonly ends: number[] = [];

  get size(): number {
    return this.ends.length;
  }

  numberOf(written: string): number {
    const known = this.numbers.get(written);
    if (known !== undefined) return known;
    const word = searchable(written);
    const number = this.numbers.get(word) ?? this.add(word, word);
    this.numbers.set(written, number);
    return number;
  }

  /** Of what a product has and no text finds, as its category. A name with a space in it is no word. */
  numberOfFact(name: string): number {
    return this.numbers.get(name) ?? this.add(name, '');
  }

  wordAt(number: number): string {
    return this.text.slice(this.ends[number - 1] ?? 0, (this.ends[number] ?? 0) - 1);
  }

  /** The words in which the part stands. */
  having(part: string): number[] {
    const found: number[] = [];
    let number = 0;
    for (let at = this.text.indexOf(part); at >= 0; at = this.text.indexOf(part, this.ends[number - 1])) {
      while ((this.ends[number] ?? Number.POSITIVE_INFINITY) <= at) number += 1;
      found.push(number);
      number += 1;
    }
    return found;
  }

  private add(name: string, word: string): number {
    const number = this.ends.length;
    this.numbers.set(name, number);
    this.text += `${word}\n`;
    this.ends.push(this.text.length);
    return number;
  }
}
