/** What is looked at on a phone: the way in, every screen, the window made anew, and what lies under the system's bars. */

import type { ScreenExamples } from '@/core/screenRegistry.ts';
import { startServer } from '../../demo-server/server.ts';
import type { DemoServer } from '../../e2e/app.ts';
import { areas, describe, Openings, readExamples, type Step } from '../../e2e/openings.ts';
import type { System } from './device/engine.ts';
import { traffic } from './device/expo.ts';
import { type Phone, startPhone } from './device/phone.ts';
import { createPerson, nameOf } from './person.ts';

const OFFER = 'Kaydedilmemiş veriler getirilsin mi?';
const ENOUGH = 10;
const moment = () => new Promise(resolve => setTimeout(resolve, 1));

/**
 * Walks through the app on one simulated phone and collects faults by the place where they came
 * up. A screen that throws doesn't keep `everything` from going on to the next.
 */
export class Look extends Openings {
  readonly faults: Record<string, string[]> = {};
  readonly phone: Phone;
  readonly person: ReturnType<typeof createPerson>;
  /**
   * Errors of the phone arrive at any time without saying where they belong, so they are filed
   * under this. Keep it up to date before starting something new.
   */
  private at = 'the start';

  constructor(server: DemoServer, examples: ScreenExamples, system: System, bundle: string) {
    super(server, examples);
    // The bundle runs inside this call and may already report faults, which works because `faults`
    // and `at` have their values as soon as `super` returns. The callback reads `at` anew for each
    // fault.
    this.phone = startPhone(system, bundle, fault => this.report(this.at, fault));
    this.person = createPerson(this.phone);
  }

  static async start(system: System, bundle: string): Promise<Look> {
    return new Look(await startServer(), await readExamples(), system, bundle);
  }

  report(where: string, fault?: string): void {
    if (!fault) return;
    // An entry exists only where there is a fault, because `everything` counts the keys to decide
    // when to stop.
    this.faults[where] ??= [];
    this.faults[where].push(fault);
  }

  async show(name: string, props: object): Promise<void> {
    await this.phone.app.openScreen(name, props);
  }

  async take(step: Step): Promise<void> {
    if (typeof step === 'string' || step instanceof RegExp) await this.person.press(step);
    else if ('hold' in step) await this.person.hold(step.hold);
    else await this.person.type(step.type, step.into, true);
    await this.settled();
  }

  /**
   * Waits until nothing has gone on for 4 moments in a row: no open traffic, no progress bar and,
   * if `name` is given, that screen in front. One busy moment starts the count again, since one
   * request may lead to the next. Throws after 10 seconds.
   */
  async settled(name?: string): Promise<void> {
    const end = performance.now() + 10_000;
    for (let calm = 0; calm < 4; ) {
      await moment();
      const front = this.phone.app.frontScreen();
      // The # ends the name, so that 'Nuv' isn't taken for 'NuvKit#'.
      const there = !name || front?.startsWith(`${name}#`);
      calm = there && !traffic.open && !this.person.sees('progressbar') ? calm + 1 : 0;
      // The document that the screen before left open is offered back, as it should be.
      if (calm === 4 && this.person.text().includes(OFFER)) {
        await this.person.press('Vazgeç');
        calm = 0;
      }
      if (performance.now() > end) throw new Error(there ? 'still waiting after 10 s' : `${front} is on top`);
    }
  }

  /** Does something there, and writes down what goes wrong. */
  private async during(where: string, work: () => Promise<void>): Promise<void> {
    this.at = where;
    await work().catch(error => this.report(where, error.message));
  }

  /** How many screens it came to. */
  async everything(): Promise<number> {
    const { phone, person } = this;
    await this.during('the login', () => this.login());
    const names = areas.flatMap(area => area.names);
    this.askAs('demo');
    this.known = await phone.run(`(${describe})`, 'describe')(names);
    for (const [at, name] of names.entries()) {
      // What is wrong everywhere would take half an hour.
      if (Object.keys(this.faults).length >= ENOUGH) return at;
      await this.during(name, () => this.screen(name));
      if (person.sees('dialog')) person.back();
      phone.app.closeScreens();
      await this.during(name, () => this.settled());
    }
    await this.during('dialogs', () => this.dialogs());
    await this.during('a scan into a quantity', () => this.scan());
    return names.length;
  }

  private async login(): Promise<void> {
    const { phone, person } = this;
    phone.openWindow();
    await this.settled();
    await person.type(this.server.memberCode, 'Üye Kodu');
    await person.type('demo', 'Kullanıcı Adı');
    await person.type('demo', 'Parola');
    await person.press('Giriş Yap');
    await person.press('Bağlan');
    await this.settled('Sis2100');
  }

  private async screen(name: string): Promise<void> {
    await this.open(name);
    // Comes before `windowAnew`, which may type into a field and so change what is shown.
    this.looksRight(name);
    if (this.phone.system === 'android') await this.windowAnew(name);
  }

  /** Android does that while the app runs, as after a change of the font size. */
  private async windowAnew(name: string): Promise<void> {
    const { phone, person } = this;
    if (person.field('aciklama')) await person.type('Yarım kaldı', 'aciklama');
    await this.settled(name);
    const before = person.text();
    // Must come before `openWindow`, which raises the surface's number: the first window has root
    // tag 11, the next 21, and closing stops the latest one.
    phone.closeWindow();
    phone.openWindow();
    await this.settled(name).catch(({ message }) => {
      throw new Error(`after its window was made anew, ${message}`);
    });
    // Returns the first earlier line that is missing now, or undefined. New lines and another
    // order don't matter. An empty line can be missing, too, hence the comparisons with undefined.
    const lost = () => {
      const lines = person.text().split('\n');
      return before.split('\n').find(line => !lines.includes(line));
    };
    // Long lists come by and by.
    for (const end = performance.now() + 2000; lost() !== undefined && performance.now() < end; )
      await moment();
    if (lost() !== undefined)
      this.report(name, `after its window was made anew, it no longer shows "${lost()}"`);
  }

  private looksRight(name: string): void {
    const text = this.person.text();
    const { shows } = this.examples[name] ?? {};
    const { rows, fields } = this.person.content();
    // A text named in the examples decides alone. Without one, rows are enough, and fields only if
    // the screen isn't a list: a list with nothing but fields counts as empty.
    const isThere = shows ? text.includes(shows) : rows || (this.known[name]!.kind !== 'list' && fields);
    if (text.includes('Ekran açılamadı')) this.report(name, 'failed to open');
    // A message may stand above it.
    else if (!isThere && !this.person.sees('dialog'))
      this.report(name, `shows no ${shows ?? 'rows or fields'}: ${text.slice(0, 100)}`);
    this.underBars();
  }

  private underBars(): void {
    for (const view of this.person.underBars())
      this.report(this.at, `${nameOf(view) || 'a button'} lies under the system's bar`);
  }

  /** A slow phone is still drawing the first digit when the scanner is through with all of them. */
  private async scan(): Promise<void> {
    await this.show('NuvKit', {});
    await this.settled('NuvKit');
    const pieces = () => this.person.field('Adet')!.props.text;
    const before = pieces();
    await this.person.scan('8690123456789', 'Adet', 120);
    await this.settled();
    // Digits that land in the field show up here: 1 would become 18, for example.
    if (pieces() !== before) this.report(this.at, `${before} pieces became ${pieces()}`);
  }

  /** Sheets and questions stand above everything, and keep clear of the bars by themselves. */
  private async dialogs(): Promise<void> {
    await this.show('NuvKit', {});
    await this.settled('NuvKit');
    for (const name of ['Çoğunu seç', 'Metin sor', 'Warning']) {
      // Faults are kept apart for each dialog, with and without the keyboard. If a step throws,
      // though, `during` files that under 'dialogs' and the remaining ones are skipped.
      this.at = `dialog "${name}"`;
      await this.person.press(name);
      await this.settled();
      this.underBars();
      this.at = `dialog "${name}" with the keyboard`;
      this.person.setKeyboard(300);
      await this.settled();
      this.underBars();
      this.person.setKeyboard(0);
      // Closes the dialog, or it would still cover the button of the next one.
      this.person.back();
      await this.settled();
    }
  }
}
