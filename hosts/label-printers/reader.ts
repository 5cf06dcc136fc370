import type { LabelPaper } from '../../contract/label-print';
import { asLetters, type Ink } from './ink';

export interface Sheet extends Ink {
  /** How the printer finds the next label. */
  detection: LabelPaper['detection'];
}

/** What a printer does once it has understood. */
export interface PrinterParts {
  putOut(sheet: Sheet): void;
  tellCondition(): void;
}

export interface Command {
  /** From its first letter to the end of its line, or to where its picture begins. */
  pattern: RegExp;
  /** Of the picture that follows, in bytes. */
  pictureLength?(values: readonly string[]): number;
  run(values: readonly string[], picture: string): void;
}

/**
 * Does what printers do with the bytes that they are sent. A command whose end is still missing waits for it, however long.
 * Real printers put out what they don't understand as rows of odd letters; here it fails.
 */
export function openReader(
  commands: readonly Command[],
  question: string,
  answer: () => void,
): (bytes: Uint8Array) => void {
  let text = '';
  return (bytes) => {
    text += asLetters(bytes);
    for (;;) {
      text = text.replace(/^[\r\n]+/, '');
      const done = runFirst();
      if (done === 0) return;
      text = text.slice(done);
    }
  };

  /** How many letters are done with. */
  function runFirst(): number {
    if (text.startsWith(question)) {
      answer();
      return question.length;
    }
    for (const { pattern, pictureLength, run } of commands) {
      const [head, ...values] = pattern.exec(text) ?? [];
      if (head === undefined) continue;
      const end = head.length + (pictureLength?.(values) ?? 0);
      if (text.length < end) return 0;
      run(values, text.slice(head.length, end));
      return end;
    }
    const [line, rest] = text.split('\n', 2);
    if (rest === undefined) return 0;
    text = '';
    throw new Error(`打印机不认识这条指令：${JSON.stringify(line?.slice(0, 40))}`);
  }
}
