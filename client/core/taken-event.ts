/** The browser does nothing with it, and the elements around don't hear of it. */
export function stopEvent(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/** Nor does anybody else who listens at the same place. */
export function takeEvent(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}
