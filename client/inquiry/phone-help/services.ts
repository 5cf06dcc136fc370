import type { Markup } from '../../core/dom';

/** One thing that a help has to say. */
export interface QuestionHelpCard {
  label: string;
  body: string;
  /** One sign. */
  icon: Markup;
  /** A warning rather than an instruction. */
  note: boolean;
}

export interface QuestionHelp {
  title: string;
  cards: QuestionHelpCard[];
}

declare global {
  interface Window {
    /** Only in the phone app. */
    VarnoAndroidQuestionHelp?: {
      close(): void;
      /** For the back key: true when there was a help to close. */
      consumeBack(): boolean;
    };
  }
}
