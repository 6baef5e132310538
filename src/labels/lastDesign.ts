import { data } from '@/core/data';
import { hasKey, type Key } from '@/core/keys';
import { preferences } from '@/core/preferences';
import type { LabelDesign, LabelDesignRow } from '@/core/records/stock';
import { resultOf, webservice } from '@/core/webservice';

/** Each company has its own last design. */
const preferenceName = () => `etk1202.secilitasarim.${data.firma_kodu}`;

/** The design that was chosen last, and the record that remembers it. */
export class LastDesign {
  private preferenceKey?: Key;
  /** One write after the other: the second needs the key that the first one brings. */
  private lastSave: Promise<unknown> = Promise.resolve();

  async fetch(): Promise<LabelDesign | undefined> {
    const first = resultOf(await preferences.fetch(preferenceName(), { silent: true }))?.[0];
    this.preferenceKey ??= first?._key;
    if (!hasKey(first?.tercihData)) return undefined;
    const key = first!.tercihData;
    return resultOf(
      await webservice.call<LabelDesign>('etk_etiket_tasarim_getir', { key }, { silent: true }),
    );
  }

  save(design: LabelDesignRow): void {
    this.lastSave = this.lastSave.then(async () => {
      const value = { tasarim: design._key };
      const answer = await preferences.save(preferenceName(), value, this.preferenceKey, { silent: true });
      if (answer.state === 'done') this.preferenceKey ??= answer.reply.key;
    });
  }
}
