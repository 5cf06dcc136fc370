/** What the lower rooms call of those above them, which fill it in when the area starts. */
export interface UpperRooms {
  openBatchWorkspace(): void;
  closeBatchWorkspace(): void;
  /** Draws the list of products anew. */
  renderBatchList(): void;
  /** Scans until the user closes the camera; each new code goes into the list. */
  scanBatchProducts(opener: HTMLElement | null): Promise<void>;
  /** After a change of the edit dialog's inputs, or of whether they may be used. */
  refreshBatchFields(): void;
}

export const upperRooms: UpperRooms = {
  openBatchWorkspace: () => {},
  closeBatchWorkspace: () => {},
  renderBatchList: () => {},
  scanBatchProducts: async () => {},
  refreshBatchFields: () => {},
};

export function fillUpperRooms(functions: Partial<UpperRooms>): void {
  Object.assign(upperRooms, functions);
}
