import { data } from '@/core/data';
import { hasKey, type Key } from '@/core/keys';
import { preferences } from '@/core/preferences';
import type { LabelDesign, LabelDesignRow } from '@/core/records/stock';
import { resultOf, webservice } from '@/core/webservice';

/** Returns the name under which the server keeps the design. Each company has its own. */
const preferenceName = () => `etk1202.secilitasarim.${data.firma_kodu}`;

/** The label design that the user has chosen last. The server keeps it as one of his preferences. */
export class LastDesign {
  /** Key of the stored preference; undefined if there is none yet. */
  private preferenceKey?: Key;
  /** Saves wait for each other: the second needs the key that the first one gets. */
  private lastSave: Promise<unknown> = Promise.resolve();

  /**
   * Fetches the design that was chosen last. Undefined if there is none, it is gone, or there is no answer, of which
   * the user isn't told.
   */
  async fetch(): Promise<LabelDesign | undefined> {
    const first = resultOf(await preferences.fetch(preferenceName(), { silent: true }))?.[0];
    this.preferenceKey ??= first?._key;
    if (!hasKey(first?.tercihData)) return undefined;
    const key = first!.tercihData;
    return resultOf(
      await webservice.call<LabelDesign>('etk_etiket_tasarim_getir', { key }, { silent: true }),
    );
  }

  /** Stores on the server that this design was chosen, without waiting. A failure isn't shown. */
  save(design: LabelDesignRow): void {
    this.lastSave = this.lastSave.then(async () => {
      const value = { tasarim: design._key };
      const answer = await preferences.save(preferenceName(), value, this.preferenceKey, { silent: true });
      if (answer.state === 'done') this.preferenceKey ??= answer.reply.key;
    });
  }
}
