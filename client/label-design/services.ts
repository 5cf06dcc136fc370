import type { LabelLayout, LabelTemplate } from '../../contract/label-layout';
import type { LabelPreview, LabelPrintScope } from '../../contract/label-print';

/** What the page that prints does for its library of templates. */
export interface LabelTemplatesHost {
  /** The account and the database, as text. */
  contextKey(): string;
  /** What the printer's form says: a new template begins with it. */
  current(): Partial<LabelTemplate>;
  /** After another template became the default, or its content changed. */
  defaultChanged(): void;
  /** Real labels in a layout that is still being drawn. Fails with a message for the user. */
  previewLayout(layout: LabelLayout): Promise<LabelPreview>;
  /** Prints with this template for once. */
  apply(template: LabelTemplate): void;
}

export interface LabelTemplates {
  /** Builds the library on the page's section for templates; before it, the others do nothing. */
  init(host: LabelTemplatesHost): void;
  /** Shows the templates of this scope; a locked library lets nobody change them. */
  refresh(scope: LabelPrintScope | null, isLocked: boolean): void;
  /** A copy. */
  getDefault(): LabelTemplate | null;
}

export interface LabelDesigner {
  /** The layout as it can be printed: frames and underlines become objects. Fails with what is wrong with it. */
  compileForPrint(layout: LabelLayout): LabelLayout;
}

declare global {
  interface Window {
    VarnoLabelTemplates?: LabelTemplates;
    VarnoLabelDesigner?: LabelDesigner;
  }
}
