import type { AppState } from '../core/state';

export const editorState = {
  posProductMetadata: null,
  posProductMetadataKey: '',
  posProductLoadToken: 0,
  posProductOpenPromise: null,
  posShortcutSettings: null,
  posEditorHiddenCells: null,
} satisfies Partial<AppState>;
