import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { Observable } from '@/core/observable';
import type { Member } from '@/core/records/dealers';
import { translate } from '@/core/translate';
import { failureReason, webservice } from '@/core/webservice';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';

export const START = 'nuv_sunucu_baslat';
export const STOP = 'nuv_sunucu_durdur';

const UNSENT = 'Bağlantı yok!';
const UNANSWERED = 'Sunucudan cevap gelmedi.';
const PERHAPS = 'Sunucudan cevap gelmedi. İşlem yapılmış olabilir; önce sunucu durumuna bakın.';
const NOT_STARTED = 'Sunucunun başlatıldığı belli değil. Şimdi başlatılsın mı?';

export interface Order {
  /** What the user reads meanwhile. */
  work: string;
  kart: object;
  /** The calls that do it, in their order. */
  methods: readonly string[];
}

/** What is going on, by the members' codes. It goes on whoever looks, and nothing else is ordered meanwhile. */
export const running = new Observable<Readonly<Record<string, { work: string; over: Promise<void> }>>>({});

/** Members whose servers are to be started, until they are: the app may end in between. */
const folder = () => new EncryptedFolder('server', 'Sunucu İşlemi');

export async function give(member: Partial<Member>, order: Order): Promise<void> {
  const { uyekodu = '' } = member;
  if (running.get()[uyekodu]) return;
  const login = data.loginNumber;
  let problems: string[] = [];
  const over = carryOut(member, order).then(found => {
    problems = found;
    const { [uyekodu]: _, ...others } = running.get();
    running.set(others);
  });
  running.change({ [uyekodu]: { work: order.work, over } });
  await over;
  // Whoever has left is asked at the next login.
  if (login !== data.loginNumber) return;
  if (await folder().read(uyekodu)) await offerStart(member, problems);
  else if (problems.length) await showWarningDialog(problems.join('\n'));
}

/** A server that couldn't be stopped is started all the same, so what failed is said last. */
async function carryOut(member: Partial<Member>, { kart, methods }: Order): Promise<string[]> {
  const { uyekodu = '', sunucuadresi, firmaunvani } = member;
  const login = data.loginNumber;
  const starts = folder();
  if (methods.includes(START)) await starts.write(uyekodu, { uyekodu, sunucuadresi, firmaunvani });
  else if (methods.includes(STOP)) await starts.remove(uyekodu);
  const problems = new Set<string>();
  for (const method of methods) {
    if (login !== data.loginNumber) break;
    const answer = await webservice.call(method, { kart }, { callerShowsRefusal: true });
    if (answer.state !== 'done') {
      // Whether to start once more is asked in any case.
      const unknown = method === START ? UNANSWERED : PERHAPS;
      problems.add(failureReason(answer, 'unsent' in answer ? UNSENT : unknown));
    } else {
      if (answer.reply.msg) infoPanel.updatePanel(answer.reply.msg, 'Success');
      if (method === START) await starts.remove(uyekodu);
    }
  }
  return [...problems];
}

export const serverOrder = (member: Partial<Member>, word: string, ...methods: string[]): Order => ({
  work: `Sunucu ${word} işlemi`,
  kart: { uyekodlari: [member.uyekodu], sunucuadresi: member.sunucuadresi },
  methods,
});

async function offerStart(member: Partial<Member>, problems: readonly string[] = []): Promise<void> {
  const answer = await askUser({
    type: 'Warning',
    title: 'Sunucu İşlemi',
    text: [member.firmaunvani, ...problems, translate._(NOT_STARTED)].filter(Boolean).join('\n'),
    choices: ['Evet', 'Hayır'],
  });
  if (answer === 'Evet') await give(member, serverOrder(member, 'başlatma', START));
  else if (answer === 'Hayır') await folder().remove(member.uyekodu ?? '');
}

/** After a login: what the last one has left undone. */
export async function offerStarts(): Promise<void> {
  const starts = folder();
  for (const uyekodu of await starts.names()) {
    await running.get()[uyekodu]?.over;
    const member = await starts.read<Partial<Member>>(uyekodu);
    if (member) await offerStart(member);
  }
}
