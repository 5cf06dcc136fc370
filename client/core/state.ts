/**
 * The main page's one working record. Each area declares its fields in its own services.ts and gives their first
 * values in its own state.ts; only main-page code reads them. Fields that no area has written yet are absent.
 */
// biome-ignore lint/suspicious/noEmptyInterface: the areas merge their fields into it
export interface AppState {}

export const state = {} as AppState;

/** Called once, before anything else of the main page runs. */
export function beginState(...areas: Partial<AppState>[]): void {
  Object.assign(state, ...areas);
}
