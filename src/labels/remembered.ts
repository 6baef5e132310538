import { SisWebServiceBody, WebServiceBody } from '@/core/bodies';
import { data } from '@/core/data';
import { hasKey, type Key, keyText } from '@/core/keys';
import { webservice } from '@/core/webservice';
import type { LabelDesign } from './labels';

/** Each company has its own last design. */
const codeOf = () => `etk1202.secilitasarim.${data.firma_kodu}`;

/** The design that was chosen last, and the record that remembers it. */
export class RememberedDesign {
  private record?: Key;
  /** One write after the other: the second needs the key that the first one brings. */
  private writing: Promise<unknown> = Promise.resolve();

  async read(): Promise<LabelDesign | undefined> {
    const stored = await webservice.call<{ _key: Key; tercihData: unknown }[]>(
      SisWebServiceBody.getScreenListDesign(codeOf()),
      'sis',
      { silent: true },
    );
    const first = stored.state === 'done' ? stored.reply.result?.[0] : undefined;
    this.record ??= first?._key;
    if (!hasKey(first?.tercihData)) return undefined;
    const body = WebServiceBody.getDataWithKey(first!.tercihData as Key, 'etk_etiket_tasarim_getir');
    const design = await webservice.call<LabelDesign>(body, 'etk', { silent: true });
    return design.state === 'done' ? design.reply.result : undefined;
  }

  keep(design: LabelDesign): void {
    this.writing = this.writing.then(async () => {
      const value = keyText(design._key) || '0';
      const body = hasKey(this.record)
        ? SisWebServiceBody.updateScreenListDesign(this.record!, codeOf(), value)
        : SisWebServiceBody.addScreenListDesign(codeOf(), value);
      const answer = await webservice.call(body, 'sis', { silent: true });
      if (answer.state === 'done') this.record ??= answer.reply.key;
    });
  }
}
