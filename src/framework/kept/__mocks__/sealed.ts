/** For random days, which keep thousands of copies: sealing each would take most of their time. */
export class Seal {
  close = async (text: string) => text;
  open = async (text: string) => text;
}
