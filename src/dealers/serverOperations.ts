import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { Observable } from '@/core/observable';
import type { Member } from '@/core/records/dealers';
import { translate } from '@/core/translate';
import { failureReason, webservice } from '@/core/webservice';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';

export const START_METHOD = 'nuv_sunucu_baslat';
export const STOP_METHOD = 'nuv_sunucu_durdur';

const UNSENT = 'Bağlantı yok!';
const UNANSWERED = 'Sunucudan cevap gelmedi.';
const PERHAPS_DONE = 'Sunucudan cevap gelmedi. İşlem yapılmış olabilir; önce sunucu durumuna bakın.';
const NOT_STARTED = 'Sunucunun başlatıldığı belli değil. Şimdi başlatılsın mı?';

export interface ServerOperation {
  /** What the user reads meanwhile. */
  title: string;
  kart: object;
  /** The calls that do it, in their order. */
  methods: readonly string[];
}

/** What is going on, by the members' codes. It goes on whoever looks, and nothing else is ordered meanwhile. */
export const runningOperations = new Observable<
  Readonly<Record<string, { title: string; finished: Promise<void> }>>
>({});

/** Members whose servers are to be started, until they are: the app may end in between. */
const serversToStart = () => new EncryptedFolder('server', 'Sunucu İşlemi');

export async function runOperation(member: Partial<Member>, operation: ServerOperation): Promise<void> {
  const { uyekodu = '' } = member;
  if (runningOperations.get()[uyekodu]) return;
  const login = data.loginNumber;
  let problems: string[] = [];
  const finished = callMethods(member, operation).then(found => {
    problems = found;
    const { [uyekodu]: _, ...others } = runningOperations.get();
    runningOperations.set(others);
  });
  runningOperations.change({ [uyekodu]: { title: operation.title, finished } });
  await finished;
  // Whoever has left is asked at the next login.
  if (login !== data.loginNumber) return;
  if (await serversToStart().read(uyekodu)) await askToStartServer(member, problems);
  else if (problems.length) await showWarningDialog(problems.join('\n'));
}

/** A server that couldn't be stopped is started all the same, so what failed is said last. */
async function callMethods(member: Partial<Member>, { kart, methods }: ServerOperation): Promise<string[]> {
  const { uyekodu = '', sunucuadresi, firmaunvani } = member;
  const login = data.loginNumber;
  const starts = serversToStart();
  if (methods.includes(START_METHOD)) await starts.write(uyekodu, { uyekodu, sunucuadresi, firmaunvani });
  else if (methods.includes(STOP_METHOD)) await starts.remove(uyekodu);
  const problems = new Set<string>();
  for (const method of methods) {
    if (login !== data.loginNumber) break;
    const answer = await webservice.call(method, { kart }, { callerShowsRefusal: true });
    if (answer.state !== 'done') {
      // Whether to start once more is asked in any case.
      const unknown = method === START_METHOD ? UNANSWERED : PERHAPS_DONE;
      problems.add(failureReason(answer, 'unsent' in answer ? UNSENT : unknown));
    } else {
      if (answer.reply.msg) infoPanel.updatePanel(answer.reply.msg, 'Success');
      if (method === START_METHOD) await starts.remove(uyekodu);
    }
  }
  return [...problems];
}

export const createServerOperation = (
  member: Partial<Member>,
  verb: string,
  ...methods: string[]
): ServerOperation => ({
  title: `Sunucu ${verb} işlemi`,
  kart: { uyekodlari: [member.uyekodu], sunucuadresi: member.sunucuadresi },
  methods,
});

async function askToStartServer(member: Partial<Member>, problems: readonly string[] = []): Promise<void> {
  const answer = await askUser({
    type: 'Warning',
    title: 'Sunucu İşlemi',
    text: [member.firmaunvani, ...problems, translate._(NOT_STARTED)].filter(Boolean).join('\n'),
    choices: ['Evet', 'Hayır'],
  });
  if (answer === 'Evet') await runOperation(member, createServerOperation(member, 'başlatma', START_METHOD));
  else if (answer === 'Hayır') await serversToStart().remove(member.uyekodu ?? '');
}

/** After a login: what the last one has left undone. */
export async function askToStartServers(): Promise<void> {
  const starts = serversToStart();
  for (const uyekodu of await starts.names()) {
    await runningOperations.get()[uyekodu]?.finished;
    const member = await starts.read<Partial<Member>>(uyekodu);
    if (member) await askToStartServer(member);
  }
}
