import { keyOf, keyText, type Row } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { DishNotes } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';

/**
 * Returns what the kitchen is told about a dish: "Az Pişmiş, Soğan yok, acele". These are the picked notes, the
 * ingredients that are left out, and what was typed; "" for nothing. `names`: the texts of the picked notes, because a
 * line only has their keys.
 */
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

/** Returns the keys of a line's notes. */
const noteKeysOf = ({ _key_rst_siparisnotu: notes }: Row): string[] =>
  (Array.isArray(notes) ? notes : []).map(note => keyText(keyOf(note)));

/** Returns a function that describes a line's notes with these names. A note without a name is "Notlu". */
const createNotesFormatter =
  (names: ReadonlyMap<string, string>) =>
  (line: Row): string =>
    describeNotes({ ...line, names: noteKeysOf(line).map(key => names.get(key) ?? translate._('Notlu')) });

/** The names of notes to the kitchen. Stored lines only have their keys. */
export class KitchenNotes {
  /** Describes a line's notes with the names that are known by now. It changes when more are fetched. */
  readonly describeLine = new Observable(createNotesFormatter(new Map()));
  private readonly names = new Map<string, string>();
  private readonly fetchedDishes = new Set<string>();

  /**
   * Fetches the names of the notes that these lines have, once for each dish, and updates `describeLine`. Until then,
   * and without an answer, each note is called "Notlu"; the next call tries again. Shows no failures.
   */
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
