import { safeFileName } from '@/core/files';
import { hasKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { deliver, type Sent } from '@/framework/delivery/deliver';
import { tracesOf } from '@/framework/delivery/traces';
import { bodyOf } from '@/framework/form/body';
import { defineForm } from '@/framework/form/define';
import { isItThere } from '@/framework/form/doubts';
import type { FormModel } from '@/framework/form/model';
import { field } from '@/framework/form/template';
import type { Form, FormDef, Patch, Values } from '@/framework/form/types';
import type { Io } from '@/framework/io';
import type { PickedFile } from '@/platform/files';
import { choose } from '@/ui/dialogs/dialogs';
import { attachment } from '@/ui/files/attachment';
import { askPhotoSource, type PhotoSource, photoFiles } from '@/ui/photos/choosePhoto';
import { FURTHER, Further, further } from './Further';

const button = (message: string, title: string, icon: string, views = false) =>
  field(`__private.${message}`, title, 'callbackwidget', { icon, callbackMessage: message, views });

/** What was picked last, or what is stored. */
const contentOf = ({ v, record }: Form): string | undefined => v.data ?? record.data;

const valuesOf = (file: PickedFile) => ({
  dosyaadi: safeFileName(file.name),
  datatipi: file.type,
  dosyaboyutu: String(Math.round((file.size / 1024) * 100) / 100),
  data: file.base64,
});

/** A new file takes photos one after the other, each for a file of its own; a stored one has room for one. */
async function pick(f: Form, source: PhotoSource | undefined): Promise<Patch | undefined> {
  const isNew = f.mode === 'New';
  const picked = source ? await photoFiles(source, isNew) : [];
  if (!picked.length) return undefined;
  if (isNew && f.v.data) {
    further.set(f, [...further.of(f), ...picked]);
    return { set: { [FURTHER]: further.of(f).length } };
  }
  const [first, ...others] = picked as [PickedFile, ...PickedFile[]];
  if (!isNew) return { set: valuesOf(first) };
  further.set(f, others);
  return { set: { ...valuesOf(first), [FURTHER]: others.length } };
}

/** A new file begins with its photo. Of several that were brought back after the app was closed there is only the first. */
async function begin(f: Form, io: Io): Promise<Patch | undefined> {
  if (f.mode !== 'New') return undefined;
  if (!contentOf(f)) return pick(f, await askPhotoSource());
  const lost = Number(f.v[FURTHER] ?? 0);
  if (lost) io.say(`${lost} ${translate._('fotoğraf saklanamadı, yeniden ekleyin.')}`, 'Warning');
  return lost ? { set: { [FURTHER]: 0 } } : undefined;
}

const NO_FILE = { dosyaadi: null, datatipi: null, dosyaboyutu: null, data: undefined };

/** One of the photos that a new record gets: blurred ones needn't be stored to be got rid of. */
async function look(f: Form, at: number): Promise<Patch | undefined> {
  const { dosyaadi, datatipi, data } = f.v;
  const others = further.of(f);
  const photo = at ? others[at - 1]! : { name: dosyaadi ?? '', type: datatipi, base64: data };
  const options = [
    ['view', 'Görüntüle'],
    ['remove', 'Çıkar'],
  ] as const;
  const step = await choose<'view' | 'remove'>({ title: photo.name, options });
  if (step === 'view') await attachment.open({ ...photo, content: photo.base64 });
  if (step !== 'remove') return undefined;
  const [next] = others;
  further.set(
    f,
    others.filter((_, place) => place !== Math.max(0, at - 1)),
  );
  const first = at ? {} : next ? valuesOf(next) : NO_FILE;
  return { set: { ...first, [FURTHER]: further.of(f).length } };
}

type SentFile = Sent & { body: Values };

/** Undefined: it is there. A photo whose answer was lost is looked for before it goes out again. */
async function store(
  body: Values,
  io: Io,
  before?: SentFile,
): Promise<{ why: string; sent?: SentFile } | undefined> {
  let sent = before;
  const fate = await deliver<SentFile>({
    before,
    now: () => ({ body }),
    mark: async marked => {
      sent = marked;
    },
    send: () => io.call('sis_dosya_ekle', { kart: body }),
    find: one => tracesOf(io.call, { list: 'sis_dosya_listele', get: 'sis_dosya_getir' }, one),
    ask: like => isItThere(io, like, ({ dosyaadi }) => dosyaadi),
  });
  if (fate.state === 'stored') return undefined;
  return { why: fate.state === 'refused' ? fate.reasons.join('\n') : '', sent };
}

const ownerOf = ({ opener: { _key_list, m_kayittipi } }: Form) => ({
  m_key_kayit: _key_list,
  m_kayittipi,
});

/** What was said of the first photo holds for all that were taken with it. */
const storeFurther: FormDef['after'] = async (_, f, io) => {
  const photos = further.of(f);
  let stored = 1;
  for (const [at, photo] of photos.entries()) {
    io.say(`${translate._('Fotoğraf')} ${at + 2} / ${photos.length + 1}`, 'Info');
    const body = { ...bodyOf(f as FormModel), ...valuesOf(photo), ...ownerOf(f), _key: undefined };
    let failed = await store(body, io);
    while (failed) {
      const text = [translate._('Fotoğraf Eklenemedi'), failed.why].filter(Boolean).join('\n');
      if ((await io.ask(photo.name, text, ['Tekrar Dene', 'Vazgeç'], 'Error')) !== 'Tekrar Dene') break;
      failed = await store(body, io, failed.sent);
    }
    if (!failed) stored++;
  }
  if (photos.length) io.say(`${stored} ${translate._('fotoğraf eklendi.')}`, 'Success');
};

/** A file's name, kind and content; the content is a photo, taken now or before. */
export const Sis5101 = defineForm({
  code: 'Sis5101',
  title: 'Dosya Bilgileri',
  template: ['sis5101', 'SHS'],
  api: 'sis_dosya',
  listProps: ({ opener: { _key_list, m_kayittipi } }) =>
    hasKey(_key_list) ? { parameters: { _key_list, m_kayittipi } } : undefined,
  pages: ([first]) => {
    for (const one of first?.alanlar ?? [])
      if (one.fieldname.endsWith('.datatipi')) one.autoCapitalize = 'none';
    first?.alanlar.push(
      button('dosyasec', 'Dosya Seç', 'ico_add_light'),
      button('preview', 'Görüntüle', 'ico_preview_light', true),
    );
  },
  parts: { bar: Further },
  rules: [
    { on: 'press:basla', run: begin },
    { on: 'press:dosyasec', run: async f => pick(f, await askPhotoSource()) },
    { on: 'press:kamera', run: f => pick(f, 'camera') },
    { on: 'press:foto', run: (f, _, { value }) => look(f, value) },
    {
      on: 'press:preview',
      async run(f: Form, io: Io) {
        const content = contentOf(f);
        if (!content) return io.say('Hata oluştu', 'Error');
        await attachment.open({ name: f.v.dosyaadi, type: f.v.datatipi ?? '', content });
      },
    },
  ],
  checks: ['must', f => (contentOf(f) ? undefined : 'Dosya seçilmedi.')],
  send: (body, f) => ({
    ...body,
    data: contentOf(f),
    ...(f.mode === 'New' && ownerOf(f)),
  }),
  after: storeFurther,
});
