import { compileForPrint } from './layout/checks';
import { publishTemplates } from './library/start';

/** What labels look like: the user's templates, and the designer that changes them. */
export function start(): void {
  window.VarnoLabelDesigner = { compileForPrint };
  publishTemplates();
}
