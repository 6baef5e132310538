import { Observable } from './observable';

/** The state of the connection and the login. */
export const connection = new Observable({
  /** The last ping wasn't answered. Calls are refused until one is. */
  connectionLostFlag: false,
  /** A new login is being made and the user waits for it. */
  autoLogin: false,
  /** What the user has to enter for a new login. */
  missingCredential: undefined as 'code' | 'password' | undefined,
  /**
   * Somebody else has logged in under this name while there are unsaved changes here. The user is being asked what to
   * do.
   */
  isTakenOver: false,
});
