/** Encrypts nothing, for tests that store thousands of drafts. */
export class DeviceCipher {
  encrypt = async (text: string) => text;
  decrypt = async (text: string) => text;
}
