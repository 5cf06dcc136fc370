/** What the rooms of the batch changes call of those that stand above them. */
declare module '../core/services' {
  interface Services {
    openBatchWorkspace(): void;
    closeBatchWorkspace(): void;
    /** Draws the list of products anew. */
    renderBatchList(): void;
    /** Scans until the user closes the camera; each new code goes into the list. */
    scanBatchProducts(opener: HTMLElement | null): Promise<void>;
    /** After a change of the edit dialog's inputs, or of whether they may be used. */
    refreshBatchFields(): void;
  }
}
