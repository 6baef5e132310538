import { data } from '@/core/data';
import { hasKey, type Key } from '@/core/keys';
import { preferences } from '@/core/preferences';
import type { LabelDesign, LabelDesignRow } from '@/core/records/stock';
import { resultOf, webservice } from '@/core/webservice';

/** Each company has its own last design. */
const codeOf = () => `etk1202.secilitasarim.${data.firma_kodu}`;

/** The design that was chosen last, and the record that remembers it. */
export class RememberedDesign {
  private record?: Key;
  /** One write after the other: the second needs the key that the first one brings. */
  private writing: Promise<unknown> = Promise.resolve();

  async read(): Promise<LabelDesign | undefined> {
    const first = resultOf(await preferences.fetch(codeOf(), { silent: true }))?.[0];
    this.record ??= first?._key;
    if (!hasKey(first?.tercihData)) return undefined;
    const key = first!.tercihData;
    return resultOf(
      await webservice.call<LabelDesign>('etk_etiket_tasarim_getir', { key }, { silent: true }),
    );
  }

  keep(design: LabelDesignRow): void {
    this.writing = this.writing.then(async () => {
      const value = { tasarim: design._key };
      const answer = await preferences.save(codeOf(), value, this.record, { silent: true });
      if (answer.state === 'done') this.record ??= answer.reply.key;
    });
  }
}
