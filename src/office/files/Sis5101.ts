import { safeFileName } from '@/core/files';
import { hasKey } from '@/core/keys';
import type { AttachedFile } from '@/core/records/system';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { defineForm } from '@/framework/form/defineForm';
import { field } from '@/framework/form/template';
import type { Form, FormDefinition, FormPatch, NewValues } from '@/framework/form/types';
import type { PickedFile } from '@/platform/files';
import { pickOption } from '@/ui/dialogs/dialogs';
import { attachments } from '@/ui/files/attachments';
import { askPhotoSource, type PhotoSource, pickPhotoFiles } from '@/ui/photos/pickPhotos';
import { FURTHER, Further, furtherOf } from './Further';

const button = (message: string, title: string, icon: string, views = false) =>
  field(`__private.${message}`, title, 'callbackwidget', { icon, callbackMessage: message, views });

/** What was picked last, or what is stored. */
const contentOf = ({ values, record }: Form<AttachedFile>): string | undefined =>
  values.data ?? record.data ?? undefined;

const valuesOf = (file: PickedFile) => ({
  dosyaadi: safeFileName(file.name),
  datatipi: file.type,
  dosyaboyutu: String(Math.round((file.size / 1024) * 100) / 100),
  data: file.base64,
});

const NO_FILE = { dosyaadi: null, datatipi: null, dosyaboyutu: null, data: undefined };

/** The form is about the first of these; the others wait for their turn. */
const inForm = ([first, ...others]: readonly PickedFile[]): NewValues<AttachedFile> => ({
  ...(first ? valuesOf(first) : NO_FILE),
  [FURTHER]: others,
});

/** How many of those that were taken together are stored. */
const STORED = '$stored';

/** A new file takes photos one after the other, each for a file of its own; a stored one has room for one. */
async function pick(
  form: Form<AttachedFile>,
  source: PhotoSource | undefined,
): Promise<FormPatch<AttachedFile> | undefined> {
  const isNew = form.mode === 'New';
  const picked = source ? await pickPhotoFiles(source, { multiple: isNew }) : [];
  if (!picked.length) return undefined;
  if (isNew && form.values.data) return { set: { [FURTHER]: [...furtherOf(form.values), ...picked] } };
  return { set: isNew ? inForm(picked) : valuesOf(picked[0]!) };
}

/** A new file begins with its photo. */
const begin = async (form: Form<AttachedFile>): Promise<FormPatch<AttachedFile> | undefined> =>
  form.mode === 'New' && !contentOf(form) ? pick(form, await askPhotoSource()) : undefined;

/** One of the photos that a new record gets: blurred ones needn't be stored to be got rid of. */
async function look(form: Form<AttachedFile>, at: number): Promise<FormPatch<AttachedFile> | undefined> {
  const { dosyaadi, datatipi, data } = form.values;
  const others = furtherOf(form.values);
  const photo = at ? others[at - 1]! : { name: dosyaadi ?? '', type: datatipi ?? '', base64: data ?? '' };
  const options = [
    ['view', 'Görüntüle'],
    ['remove', 'Çıkar'],
  ] as const;
  const step = await pickOption<'view' | 'remove'>({ title: photo.name, options });
  if (step === 'view') await attachments.open({ ...photo, content: photo.base64 });
  if (step !== 'remove') return undefined;
  return { set: at ? { [FURTHER]: others.toSpliced(at - 1, 1) } : inForm(others) };
}

/** What was said of the first photo holds for all that were taken with it. */
const nextPhoto: FormDefinition<AttachedFile>['afterSave'] = async (_, form, app) => {
  const stored = Number(form.values[STORED] ?? 0) + 1;
  const left = furtherOf(form.values);
  if (left.length) {
    app.showMessage(`${translate._('Fotoğraf')} ${stored + 1} / ${stored + left.length}`, 'Info');
    return { ...inForm(left), [STORED]: stored };
  }
  if (stored > 1) app.showMessage(`${stored} ${translate._('fotoğraf eklendi.')}`, 'Success');
  return undefined;
};

/** A file's name, kind and content; the content is a photo, taken now or before. */
export const Sis5101 = defineForm<AttachedFile>({
  code: 'Sis5101',
  leadingFields: ['dosyaadi'],
  title: 'Dosya Bilgileri',
  template: ['sis5101', 'SHS'],
  api: 'sis_dosya',
  listProps: ({ screenParams: { _key_list, m_kayittipi } }) =>
    hasKey(_key_list) ? { parameters: { _key_list, m_kayittipi } } : undefined,
  adaptPages: ([first]) => {
    for (const one of first?.alanlar ?? [])
      if (one.fieldname.endsWith('.datatipi')) one.autoCapitalize = 'none';
    first?.alanlar.push(
      button('dosyasec', 'Dosya Seç', 'ico_add_light'),
      button('preview', 'Görüntüle', 'ico_preview_light', true),
    );
  },
  components: { bar: Further },
  describeUnfinished: values => {
    const { length } = furtherOf(values);
    return length ? `${length} ${translate._('fotoğraf gönderilmedi, yeniden ekleyin.')}` : undefined;
  },
  rules: [
    { on: 'press:basla', run: begin },
    { on: 'press:dosyasec', run: async form => pick(form, await askPhotoSource()) },
    { on: 'press:kamera', run: form => pick(form, 'camera') },
    { on: 'press:foto', run: (form, _, { value }) => look(form, value) },
    {
      on: 'press:preview',
      async run(form: Form<AttachedFile>, app: AppServices) {
        const content = contentOf(form);
        if (!content) return app.showMessage('Hata oluştu', 'Error');
        await attachments.open({
          name: form.values.dosyaadi ?? '',
          type: form.values.datatipi ?? '',
          content,
        });
      },
    },
  ],
  saveChecks: ['requiredFields', form => (contentOf(form) ? undefined : 'Dosya seçilmedi.')],
  prepareBody: (body, form) => ({
    ...body,
    data: contentOf(form),
    ...(form.mode === 'New' && {
      m_key_kayit: form.screenParams._key_list,
      m_kayittipi: form.screenParams.m_kayittipi,
    }),
  }),
  afterSave: nextPhoto,
});
