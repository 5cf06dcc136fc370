import { scaleLabelPage } from './label-list';
import { scaleLabelSummary } from './summary';

/** Answered in a reader thread. */
export const scaleLabelQuestions = { scaleLabelSummary, scaleLabelPage };
