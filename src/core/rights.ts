import { data } from './data';

/** A right by the server's key, such as "scf.scf1100.02". `true` is everybody's, undefined nobody's. */
export type Right = string | true | undefined;

/** Whether the user has the right in the open company. Keys with "gen" hold for all companies. */
export const hasRight = (right: Right): boolean =>
  right === true ||
  (right !== undefined &&
    Boolean(data.firmaYetkiListesi[right.includes('gen') ? right : `${data.firma_kodu}.${right}`]));
