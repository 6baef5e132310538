/** For random days, which keep thousands of copies: sealing each would take most of their time. */
export class DeviceCipher {
  encrypt = async (text: string) => text;
  decrypt = async (text: string) => text;
}
