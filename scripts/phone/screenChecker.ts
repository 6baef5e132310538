/** What is looked at on a phone: the way in, every screen, the window made anew, and what lies under the system's bars. */

import type { ScreenExamples } from '@/core/screenRegistry.ts';
import { startServer } from '../../demo-server/server.ts';
import type { DemoServer } from '../../e2e/app.ts';
import {
  describeScreens,
  readExamples,
  ScreenOpener,
  type Step,
  screensByArea,
} from '../../e2e/screenOpener.ts';
import type { System } from './device/engine.ts';
import { requests } from './device/expo.ts';
import { type Phone, startPhone } from './device/phone.ts';
import { createPhoneUser, nameOf } from './phoneUser.ts';

const DRAFT_QUESTION = 'Kaydedilmemiş veriler getirilsin mi?';
const MAX_FAULTY_SCREENS = 10;
const waitATick = () => new Promise(resolve => setTimeout(resolve, 1));

export class PhoneScreenChecker extends ScreenOpener {
  readonly faults: Record<string, string[]> = {};
  readonly phone: Phone;
  readonly user: ReturnType<typeof createPhoneUser>;
  private place = 'the start';

  constructor(server: DemoServer, examples: ScreenExamples, system: System, bundle: string) {
    super(server, examples);
    this.phone = startPhone(system, bundle, fault => this.report(this.place, fault));
    this.user = createPhoneUser(this.phone);
  }

  static async start(system: System, bundle: string): Promise<PhoneScreenChecker> {
    return new PhoneScreenChecker(await startServer(), await readExamples(), system, bundle);
  }

  report(where: string, fault?: string): void {
    if (!fault) return;
    this.faults[where] ??= [];
    this.faults[where].push(fault);
  }

  async showScreen(name: string, props: object): Promise<void> {
    await this.phone.app.openScreen(name, props);
  }

  async doStep(step: Step): Promise<void> {
    if (typeof step === 'string' || step instanceof RegExp) await this.user.press(step);
    else if ('hold' in step) await this.user.longPress(step.hold);
    else await this.user.type(step.type, step.into, true);
    await this.waitUntilSettled();
  }

  async waitUntilSettled(name?: string): Promise<void> {
    const end = performance.now() + 10_000;
    for (let calm = 0; calm < 4; ) {
      await waitATick();
      const front = this.phone.app.frontScreen();
      const there = !name || front?.startsWith(`${name}#`);
      calm = there && !requests.open && !this.user.isRoleShown('progressbar') ? calm + 1 : 0;
      // The document that the screen before left open is offered back, as it should be.
      if (calm === 4 && this.user.shownText().includes(DRAFT_QUESTION)) {
        await this.user.press('Vazgeç');
        calm = 0;
      }
      if (performance.now() > end) throw new Error(there ? 'still waiting after 10 s' : `${front} is on top`);
    }
  }

  /** Does something there, and writes down what goes wrong. */
  private async reportFaultsOf(where: string, work: () => Promise<void>): Promise<void> {
    this.place = where;
    await work().catch(error => this.report(where, error.message));
  }

  /** How many screens it came to. */
  async checkAllScreens(): Promise<number> {
    const { phone, user } = this;
    await this.reportFaultsOf('the login', () => this.login());
    const names = screensByArea.flatMap(area => area.names);
    this.logInToServer('demo');
    this.screenInfo = await phone.run(`(${describeScreens})`, 'describe')(names);
    for (const [at, name] of names.entries()) {
      // What is wrong everywhere would take half an hour.
      if (Object.keys(this.faults).length >= MAX_FAULTY_SCREENS) return at;
      await this.reportFaultsOf(name, () => this.checkScreen(name));
      if (user.isRoleShown('dialog')) user.pressBack();
      phone.app.closeScreens();
      await this.reportFaultsOf(name, () => this.waitUntilSettled());
    }
    await this.reportFaultsOf('dialogs', () => this.checkDialogs());
    await this.reportFaultsOf('a scan into a quantity', () => this.checkSlowScan());
    return names.length;
  }

  private async login(): Promise<void> {
    const { phone, user } = this;
    phone.openWindow();
    await this.waitUntilSettled();
    await user.type(this.server.memberCode, 'Üye Kodu');
    await user.type('demo', 'Kullanıcı Adı');
    await user.type('demo', 'Parola');
    await user.press('Giriş Yap');
    await user.press('Bağlan');
    await this.waitUntilSettled('Sis2100');
  }

  private async checkScreen(name: string): Promise<void> {
    await this.open(name);
    this.checkContent(name);
    if (this.phone.system === 'android') await this.checkAfterNewWindow(name);
  }

  /** Android does that while the app runs, as after a change of the font size. */
  private async checkAfterNewWindow(name: string): Promise<void> {
    const { phone, user } = this;
    if (user.field('aciklama')) await user.type('Yarım kaldı', 'aciklama');
    await this.waitUntilSettled(name);
    const before = user.shownText();
    phone.closeWindow();
    phone.openWindow();
    await this.waitUntilSettled(name).catch(({ message }) => {
      throw new Error(`after its window was made anew, ${message}`);
    });
    const lost = () => {
      const lines = user.shownText().split('\n');
      return before.split('\n').find(line => !lines.includes(line));
    };
    // Long lists come by and by.
    for (const end = performance.now() + 2000; lost() !== undefined && performance.now() < end; )
      await waitATick();
    if (lost() !== undefined)
      this.report(name, `after its window was made anew, it no longer shows "${lost()}"`);
  }

  private checkContent(name: string): void {
    const text = this.user.shownText();
    const { shows } = this.examples[name] ?? {};
    const { rows, fields } = this.user.countContent();
    const isThere = shows ? text.includes(shows) : rows || (this.screenInfo[name]!.kind !== 'list' && fields);
    if (text.includes('Ekran açılamadı')) this.report(name, 'failed to open');
    // A message may stand above it.
    else if (!isThere && !this.user.isRoleShown('dialog'))
      this.report(name, `shows no ${shows ?? 'rows or fields'}: ${text.slice(0, 100)}`);
    this.reportButtonsUnderBars();
  }

  private reportButtonsUnderBars(): void {
    for (const view of this.user.buttonsUnderBars())
      this.report(this.place, `${nameOf(view) || 'a button'} lies under the system's bar`);
  }

  /** A slow phone is still drawing the first digit when the scanner is through with all of them. */
  private async checkSlowScan(): Promise<void> {
    await this.showScreen('NuvKit', {});
    await this.waitUntilSettled('NuvKit');
    const pieces = () => this.user.field('Adet')!.props.text;
    const before = pieces();
    await this.user.scan('8690123456789', 'Adet', 120);
    await this.waitUntilSettled();
    if (pieces() !== before) this.report(this.place, `${before} pieces became ${pieces()}`);
  }

  /** Sheets and questions stand above everything, and keep clear of the bars by themselves. */
  private async checkDialogs(): Promise<void> {
    await this.showScreen('NuvKit', {});
    await this.waitUntilSettled('NuvKit');
    for (const name of ['Çoğunu seç', 'Metin sor', 'Warning']) {
      this.place = `dialog "${name}"`;
      await this.user.press(name);
      await this.waitUntilSettled();
      this.reportButtonsUnderBars();
      this.place = `dialog "${name}" with the keyboard`;
      this.user.setKeyboard(300);
      await this.waitUntilSettled();
      this.reportButtonsUnderBars();
      this.user.setKeyboard(0);
      this.user.pressBack();
      await this.waitUntilSettled();
    }
  }
}
