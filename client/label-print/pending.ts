/** Labels can't be printed from here yet: to the editor there is never a printer. */
export function publishLabelPrintPending(): void {
  const refuse = async (): Promise<never> => {
    throw new Error('手机打印价签还没有开放');
  };
  window.VarnoLabelPrinting = {
    editorConnection: async () => ({ connected: false }),
    prepareEditorPrint: refuse,
    printEditorProduct: refuse,
  };
}
