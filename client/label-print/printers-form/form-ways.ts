/** What the forms of the computer and of the phone do each in their own way. */
export interface FormWays {
  /** When a printer is opened: the fields that nobody has filled in. */
  fillEmptyFields(): void;
  /** After every change. */
  show(): void;
  /** Before it is saved; fails with a message and marks the field that is wrong. */
  check(): void;
}

export const formWays: FormWays = {
  fillEmptyFields: () => {},
  show: () => {},
  check: () => {},
};
