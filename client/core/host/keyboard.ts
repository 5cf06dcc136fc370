/** Asks the phone app for its keyboard by the field's name or id: by itself it opens only for a finger. */
export function showNativeKeyboard(field: string): void {
  try {
    window.VarnoAndroid?.showProductPriceKeyboard?.(field);
  } catch {
    // then a tap opens it
  }
}
