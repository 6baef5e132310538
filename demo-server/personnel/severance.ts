/** Severance pay of employees who leave. */
import { type CallContext, decimal, type Reply, type Row } from '../core.ts';

const STAMP = 0.00759;
const INCOME = 0.15;
/** Returns an amount rounded to two decimals, as the server writes it. */
const toCents = (value: number) => decimal(value.toFixed(2));
/** Returns what is left of an amount after these deductions. */
const subtract = (all: string, ...taken: string[]) =>
  toCents(taken.reduce((sum, one) => sum - Number(one), Number(all)));

/**
 * Returns severance and notice pay with their taxes, for an employee who leaves on the day that his card names, or
 * today.
 */
function computeSeverance(person: Row, today: string): Row {
  const istenayrilmatarihi = person.istenayrilmatarihi || today;
  const days =
    (Date.parse(istenayrilmatarihi) - Date.parse(person.kidemtarihi || person.isebaslamatarihi)) / 86400000;
  const wage = Number(person.maas);
  // No severance pay in the first year. The notice grows with the years.
  const severance = days < 365 ? 0 : (wage * days) / 365;
  const weeks = days < 182 ? 2 : days < 547 ? 4 : days < 1095 ? 6 : 8;
  const notice = (wage / 30) * 7 * weeks;
  const [hakedilenkidemtutari, kidemdamgavergisi] = [toCents(severance), toCents(severance * STAMP)];
  const [ihbartazminattutari, ihbargelirvergisi, ihbardamgavergisi] = [1, INCOME, STAMP].map(part =>
    toCents(notice * part),
  ) as [string, string, string];
  return {
    maas: person.maas,
    isebaslamatarihi: person.isebaslamatarihi,
    istenayrilmatarihi,
    hakedilenkidemtutari,
    kidemdamgavergisi,
    kidemnetodenen: subtract(hakedilenkidemtutari, kidemdamgavergisi),
    ihbartazminattutari,
    ihbargelirvergisi,
    ihbardamgavergisi,
    ihbarnetodenen: subtract(ihbartazminattutari, ihbargelirvergisi, ihbardamgavergisi),
    ucretsizizinligun: decimal(0),
    kumulatifgelirvergisimatrahi: toCents(wage * 0.85 * Number(today.slice(5, 7))),
  };
}

/** Answers a stored severance record by its key, or computes one if the key is an employee's. Stores nothing. */
export function readOrComputeSeverance({ key }: Row, { db, call, today }: CallContext): Reply {
  const row = db.find(key);
  const isPerson = row && db.table('per_personel').includes(row);
  return isPerson ? { result: computeSeverance(row, today()) } : call('per_kidem_ihbar_getir', { key });
}

/** Stores a severance record for each employee who has left. */
export function seedSeverance(db: CallContext['db'], people: Row[]): void {
  for (const person of people.filter(row => row.durum === 'P')) {
    const of = computeSeverance(person, db.day());
    db.add('per_tazminat', {
      _key_per_personel: person._key,
      _key_sis_sube: 0,
      kidemhesapla: 'E',
      ihbarhesapla: 'E',
      maas: of.maas,
      isebaslamatarihi: of.isebaslamatarihi,
      istenayrilmatarihi: of.istenayrilmatarihi,
      kidemtazminatitutari: of.hakedilenkidemtutari,
      kidemdamgavergisiorani: decimal(STAMP),
      kidemdamgavergisi: of.kidemdamgavergisi,
      netodenenkidemtazminattutari: of.kidemnetodenen,
      ihbartazminattutari: of.ihbartazminattutari,
      ihbargelirvergisiorani: decimal(INCOME),
      ihbargelirvergisi: of.ihbargelirvergisi,
      ihbardamgavergisiorani: decimal(STAMP),
      ihbardamgavergisi: of.ihbardamgavergisi,
      netodenenihbartazminattutari: of.ihbarnetodenen,
      ucretsizizingun: of.ucretsizizinligun,
      kumulatifgelirvergisimatrahi: of.kumulatifgelirvergisimatrahi,
    });
  }
}
