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

/** Something that is done to a member's server, such as a restart. */
export interface ServerOperation {
  /** What the user reads while it is going on. */
  title: string;
  kart: object;
  /** The methods of the server that do it, in this order. Each is called with `kart`. */
  methods: readonly string[];
}

/**
 * What is being done now, by the members' codes. It goes on if the user leaves the screen. `finished` resolves at its
 * end.
 */
export const runningOperations = new Observable<
  Readonly<Record<string, { title: string; finished: Promise<void> }>>
>({});

/**
 * Returns the folder on the device with the members whose servers have to be started. It outlives the app, so that no
 * server stays stopped.
 */
const serversToStart = () => new EncryptedFolder('server', 'Sunucu İşlemi');

/**
 * Carries out an operation on a member's server, waits for its end and shows what has failed. If the server should have
 * been started and perhaps wasn't, asks whether to start it. Does nothing if another operation for this member is going
 * on. The caller has asked the user before.
 */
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
  // After a logout the question waits for the next login.
  if (login !== data.loginNumber) return;
  if (await serversToStart().read(uyekodu)) await askToStartServer(member, problems);
  else if (problems.length) await showWarningDialog(problems.join('\n'));
}

/**
 * Calls an operation's methods one after the other, also after a failure: a server that couldn't be stopped is started
 * all the same. Stops at a logout. Returns what has failed, as texts that aren't shown yet; [] if all went well. Shows
 * the server's own messages at once.
 */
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
      // The user is asked anyway whether to start the server.
      const unknown = method === START_METHOD ? UNANSWERED : PERHAPS_DONE;
      problems.add(failureReason(answer, 'unsent' in answer ? UNSENT : unknown));
    } else {
      if (answer.reply.msg) infoPanel.updatePanel(answer.reply.msg, 'Success');
      if (method === START_METHOD) await starts.remove(uyekodu);
    }
  }
  return [...problems];
}

/**
 * Returns the operation that calls these methods for a member's server. `verb` says in its title what is done, such as
 * "durdurma" (stopping).
 */
export const createServerOperation = (
  member: Partial<Member>,
  verb: string,
  ...methods: string[]
): ServerOperation => ({
  title: `Sunucu ${verb} işlemi`,
  kart: { uyekodlari: [member.uyekodu], sunucuadresi: member.sunucuadresi },
  methods,
});

/**
 * Asks the user whether to start a member's server, with the `problems` above the question. Starts it if he says yes.
 * After a no he isn't asked again; if he leaves, he is at the next login.
 */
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

/**
 * Asks the user, one after the other, about each server that was to be started before the last logout and perhaps
 * wasn't; starts those for which he says yes. To be called after a login.
 */
export async function askToStartServers(): Promise<void> {
  const starts = serversToStart();
  for (const uyekodu of await starts.names()) {
    await runningOperations.get()[uyekodu]?.finished;
    const member = await starts.read<Partial<Member>>(uyekodu);
    if (member) await askToStartServer(member);
  }
}
