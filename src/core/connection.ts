import { Observable } from './observable';

/** How things stand between the app and the server. */
export const connection = new Observable({
  /** The last ping failed; ordinary calls are refused until one succeeds. */
  connectionLostFlag: false,
  /** The user waits for a re-login. */
  autoLogin: false,
  /** The re-login needs something from the user. */
  missingCredential: undefined as 'code' | 'password' | undefined,
  /** Somebody else logged in under this name while something typed here isn't saved yet. */
  isTakenOver: false,
});
