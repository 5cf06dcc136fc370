import { type FormControl, isFormControl } from '../../core/dom';

const isTick = (control: FormControl): control is HTMLInputElement => control.type === 'checkbox';
const contentOf = (control: FormControl): string | boolean => (isTick(control) ? control.checked : control.value);

/** What the user has typed or ticked and not sent yet. It outlives a new drawing of the controls. */
export interface Unsaved {
  has(name: string): boolean;
  some(belongs: (name: string) => boolean): boolean;
  /** Before something is sent. Call the answer once it has arrived: only what was changed meanwhile is left. */
  send(belongs: (name: string) => boolean): () => void;
  restore(): void;
  forget(): void;
}

export function followTyping(area: HTMLElement): Unsaved {
  const typed = new Map<string, string | boolean>();
  const note = ({ target }: Event): void => {
    if (isFormControl(target) && target.name) typed.set(target.name, contentOf(target));
  };
  area.addEventListener('input', note);
  area.addEventListener('change', note);
  return {
    has: (name) => typed.has(name),
    some: (belongs) => [...typed.keys()].some(belongs),
    send(belongs) {
      const sent = [...typed].filter(([name]) => belongs(name));
      return () => {
        for (const [name, value] of sent) if (typed.get(name) === value) typed.delete(name);
      };
    },
    restore() {
      for (const control of area.querySelectorAll('input, select')) {
        if (!isFormControl(control) || control.disabled) continue;
        const value = typed.get(control.name);
        if (typeof value === 'boolean' && isTick(control)) control.checked = value;
        else if (typeof value === 'string') control.value = value;
      }
    },
    forget: () => typed.clear(),
  };
}
