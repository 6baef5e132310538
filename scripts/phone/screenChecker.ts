/**
 * Checks the app on a simulated phone: the login, every screen, dialogs, and scanning on a slow phone. On Android also
 * whether a screen keeps its contents when the system recreates the app's window.
 */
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
/** After so many screens with faults it stops: a fault of all screens would take half an hour. */
const MAX_FAULTY_SCREENS = 10;
const waitATick = () => new Promise(resolve => setTimeout(resolve, 1));

export class PhoneScreenChecker extends ScreenOpener {
  /** What is wrong, by the screen or step where it was seen. */
  readonly faults: Record<string, string[]> = {};
  readonly phone: Phone;
  readonly user: ReturnType<typeof createPhoneUser>;
  /** What is being checked now: faults that the phone reports by itself belong to it. */
  private place = 'the start';

  constructor(server: DemoServer, examples: ScreenExamples, system: System, bundle: string) {
    super(server, examples);
    this.phone = startPhone(system, bundle, fault => this.report(this.place, fault));
    this.user = createPhoneUser(this.phone);
  }

  static async start(system: System, bundle: string): Promise<PhoneScreenChecker> {
    return new PhoneScreenChecker(await startServer(), await readExamples(), system, bundle);
  }

  /** Notes a fault. Does nothing if `fault` is undefined. */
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
      // The app offers the draft that the screen before has left: decline.
      if (calm === 4 && this.user.shownText().includes(DRAFT_QUESTION)) {
        await this.user.press('Vazgeç');
        calm = 0;
      }
      if (performance.now() > end) throw new Error(there ? 'still waiting after 10 s' : `${front} is on top`);
    }
  }

  /** Does some work, and notes as a fault of `where` what it throws or the phone reports meanwhile. */
  private async reportFaultsOf(where: string, work: () => Promise<void>): Promise<void> {
    this.place = where;
    await work().catch(error => this.report(where, error.message));
  }

  /** Checks everything. Returns how many screens were opened; the faults are in `faults`. */
  async checkAllScreens(): Promise<number> {
    const { phone, user } = this;
    await this.reportFaultsOf('the login', () => this.login());
    const names = screensByArea.flatMap(area => area.names);
    this.logInToServer('demo');
    this.screenInfo = await phone.run(`(${describeScreens})`, 'describe')(names);
    for (const [at, name] of names.entries()) {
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

  /** Opens a screen with a record, and notes what is wrong with it. */
  private async checkScreen(name: string): Promise<void> {
    await this.open(name);
    this.checkContent(name);
    if (this.phone.system === 'android') await this.checkAfterNewWindow(name);
  }

  /**
   * Closes and reopens the app's window, as Android does after a change of the font size. The screen has to show the
   * same again, typed text included.
   */
  private async checkAfterNewWindow(name: string): Promise<void> {
    const { phone, user } = this;
    if (user.field('aciklama')) await user.type('Yarım kaldı', 'aciklama');
    await this.waitUntilSettled(name);
    const before = user.shownText();
    phone.closeWindow();
    phone.openWindow();
    await this.waitUntilSettled(name).catch(({ message }) => {
      throw new Error(`after its window was recreated, ${message}`);
    });
    const lost = () => {
      const lines = user.shownText().split('\n');
      return before.split('\n').find(line => !lines.includes(line));
    };
    // Long lists appear step by step.
    for (const end = performance.now() + 2000; lost() !== undefined && performance.now() < end; )
      await waitATick();
    if (lost() !== undefined)
      this.report(name, `after its window was recreated, it no longer shows "${lost()}"`);
  }

  /** Notes a fault if the screen shows neither rows nor fields, nor the text that its example names. */
  private checkContent(name: string): void {
    const text = this.user.shownText();
    const { shows } = this.examples[name] ?? {};
    const { rows, fields } = this.user.countContent();
    const isThere = shows ? text.includes(shows) : rows || (this.screenInfo[name]!.kind !== 'list' && fields);
    if (text.includes('Ekran açılamadı')) this.report(name, 'failed to open');
    // A dialog may cover the screen.
    else if (!isThere && !this.user.isRoleShown('dialog'))
      this.report(name, `shows no ${shows ?? 'rows or fields'}: ${text.slice(0, 100)}`);
    this.reportButtonsUnderBars();
  }

  /** Notes buttons that the phone's clock or navigation bar covers. */
  private reportButtonsUnderBars(): void {
    for (const view of this.user.buttonsUnderBars())
      this.report(this.place, `${nameOf(view) || 'a button'} lies under the system's bar`);
  }

  /**
   * Scans a barcode into a number field while the phone is still drawing the first digit. The number must stay as it
   * was.
   */
  private async checkSlowScan(): Promise<void> {
    await this.showScreen('NuvKit', {});
    await this.waitUntilSettled('NuvKit');
    const pieces = () => this.user.field('Adet')!.props.text;
    const before = pieces();
    await this.user.scan('8690123456789', 'Adet', 120);
    await this.waitUntilSettled();
    if (pieces() !== before) this.report(this.place, `${before} pieces became ${pieces()}`);
  }

  /** Opens dialogs, with and without the keyboard, and notes buttons that are covered. */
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
