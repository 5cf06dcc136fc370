/** The app's own keyboard for prices. It belongs to the field that has the cursor, and goes when that leaves. */

const typed = 'input:not([type="checkbox"], [type="radio"], [type="file"], [readonly]), textarea:not([readonly])';

let isOpen = false;

const hasCursor = (field: string): boolean => {
  const { activeElement: focused } = document;
  return focused?.matches(typed) === true && [focused.getAttribute('name'), focused.id].includes(field);
};

export function openPriceKeyboard(): {
  showProductPriceKeyboard(field: string): void;
  isProductKeyboardVisible(): boolean;
  hideKeyboard(): void;
} {
  // A finger in a field opens it without being asked; the next field keeps it.
  document.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target === document.activeElement && target.matches(typed)) isOpen = true;
  });
  document.addEventListener('focusout', ({ relatedTarget }) => {
    if (!(relatedTarget instanceof Element && relatedTarget.matches(typed))) isOpen = false;
  });
  return {
    showProductPriceKeyboard(field) {
      if (hasCursor(field)) isOpen = true;
    },
    isProductKeyboardVisible: () => isOpen,
    hideKeyboard() {
      isOpen = false;
    },
  };
}
