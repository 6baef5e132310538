import { keyOf, keyText, type Row } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { DishNotes } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';

/** What the kitchen is told about a dish, as one reads it. */
export const describeNotes = ({
  names = [],
  __cikarilacakurunler,
  digersiparisnotlari,
}: Row & { names?: readonly string[] }): string =>
  [
    ...names,
    ...(Array.isArray(__cikarilacakurunler) ? __cikarilacakurunler : [])
      .filter(part => part?.stokaciklama)
      .map(part => `${part.stokaciklama} ${translate._('yok')}`),
    digersiparisnotlari,
  ]
    .filter(Boolean)
    .join(', ');

const noteKeysOf = ({ _key_rst_siparisnotu: notes }: Row): string[] =>
  (Array.isArray(notes) ? notes : []).map(note => keyText(keyOf(note)));

const createNotesFormatter =
  (names: ReadonlyMap<string, string>) =>
  (line: Row): string =>
    describeNotes({ ...line, names: noteKeysOf(line).map(key => names.get(key) ?? translate._('Notlu')) });

/** Stored lines name their notes by key only; each dish is asked once for what its notes are called. */
export class KitchenNotes {
  /** Writes out a line's notes, as far as their names are known by now. */
  readonly describeLine = new Observable(createNotesFormatter(new Map()));
  private readonly names = new Map<string, string>();
  private readonly fetchedDishes = new Set<string>();

  async fetchNames(app: AppServices, lines: readonly Row[]): Promise<void> {
    const before = this.names.size;
    const unknown = lines.filter(line => noteKeysOf(line).some(key => !this.names.has(key)));
    const dishes = new Set(unknown.map(line => keyText(keyOf(line._key_scf_stokkart))));
    for (const dish of dishes) {
      if (!dish || this.fetchedDishes.has(dish)) continue;
      const params = { _key_scf_stokkart: dish };
      const outcome = await app.callServer<DishNotes>(
        'rst_stok_siparisnotu_getir',
        { params },
        { silent: true },
      );
      if (outcome.state !== 'unknown') this.fetchedDishes.add(dish);
      const found = resultOf(outcome)?.siparisnotulistesi ?? [];
      for (const { _key, aciklama } of found) this.names.set(keyText(_key), aciklama);
    }
    if (this.names.size > before) this.describeLine.set(createNotesFormatter(new Map(this.names)));
  }
}
