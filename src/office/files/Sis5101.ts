import { safeFileName } from '@/core/files';
import { hasKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { defineForm } from '@/framework/form/define';
import { field } from '@/framework/form/template';
import type { Form, FormDef, Patch, Values } from '@/framework/form/types';
import type { Io } from '@/framework/io';
import type { PickedFile } from '@/platform/files';
import { choose } from '@/ui/dialogs/dialogs';
import { attachment } from '@/ui/files/attachment';
import { askPhotoSource, type PhotoSource, photoFiles } from '@/ui/photos/choosePhoto';
import { FURTHER, Further, furtherOf } from './Further';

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

const NO_FILE = { dosyaadi: null, datatipi: null, dosyaboyutu: null, data: undefined };

/** The form is about the first of these; the others wait for their turn. */
const inForm = ([first, ...others]: readonly PickedFile[]): Values => ({
  ...(first ? valuesOf(first) : NO_FILE),
  [FURTHER]: others,
});

/** How many of those that were taken together are stored. */
const STORED = '$stored';

/** A new file takes photos one after the other, each for a file of its own; a stored one has room for one. */
async function pick(f: Form, source: PhotoSource | undefined): Promise<Patch | undefined> {
  const isNew = f.mode === 'New';
  const picked = source ? await photoFiles(source, isNew) : [];
  if (!picked.length) return undefined;
  if (isNew && f.v.data) return { set: { [FURTHER]: [...furtherOf(f.v), ...picked] } };
  return { set: isNew ? inForm(picked) : valuesOf(picked[0]!) };
}

/** A new file begins with its photo. */
const begin = async (f: Form): Promise<Patch | undefined> =>
  f.mode === 'New' && !contentOf(f) ? pick(f, await askPhotoSource()) : undefined;

/** One of the photos that a new record gets: blurred ones needn't be stored to be got rid of. */
async function look(f: Form, at: number): Promise<Patch | undefined> {
  const { dosyaadi, datatipi, data } = f.v;
  const others = furtherOf(f.v);
  const photo = at ? others[at - 1]! : { name: dosyaadi ?? '', type: datatipi, base64: data };
  const options = [
    ['view', 'Görüntüle'],
    ['remove', 'Çıkar'],
  ] as const;
  const step = await choose<'view' | 'remove'>({ title: photo.name, options });
  if (step === 'view') await attachment.open({ ...photo, content: photo.base64 });
  if (step !== 'remove') return undefined;
  return { set: at ? { [FURTHER]: others.toSpliced(at - 1, 1) } : inForm(others) };
}

/** What was said of the first photo holds for all that were taken with it. */
const nextPhoto: FormDef['after'] = async (_, f, io) => {
  const stored = Number(f.v[STORED] ?? 0) + 1;
  const left = furtherOf(f.v);
  if (left.length) {
    io.say(`${translate._('Fotoğraf')} ${stored + 1} / ${stored + left.length}`, 'Info');
    return { ...inForm(left), [STORED]: stored };
  }
  if (stored > 1) io.say(`${stored} ${translate._('fotoğraf eklendi.')}`, 'Success');
  return undefined;
};

/** A file's name, kind and content; the content is a photo, taken now or before. */
export const Sis5101 = defineForm({
  code: 'Sis5101',
  lead: ['dosyaadi'],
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
  left: values => {
    const { length } = furtherOf(values);
    return length ? `${length} ${translate._('fotoğraf gönderilmedi, yeniden ekleyin.')}` : undefined;
  },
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
    ...(f.mode === 'New' && { m_key_kayit: f.opener._key_list, m_kayittipi: f.opener.m_kayittipi }),
  }),
  after: nextPhoto,
});
