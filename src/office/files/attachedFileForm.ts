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
import { FURTHER_PHOTOS, furtherPhotosIn, PhotoBar } from './PhotoBar';

const buttonField = (key: string, title: string, icon: string, worksInViewMode = false) =>
  field(`__private.${key}`, title, 'callbackwidget', { icon, callbackMessage: key, views: worksInViewMode });

/** What was picked last, or what is stored. */
const contentOf = ({ values, record }: Form<AttachedFile>): string | undefined =>
  values.data ?? record.data ?? undefined;

const valuesOfFile = (file: PickedFile) => ({
  dosyaadi: safeFileName(file.name),
  datatipi: file.type,
  dosyaboyutu: String(Math.round((file.size / 1024) * 100) / 100),
  data: file.base64,
});

const NO_FILE = { dosyaadi: null, datatipi: null, dosyaboyutu: null, data: undefined };

/** The form is about the first of these; the others wait for their turn. */
const valuesForPhotos = ([first, ...others]: readonly PickedFile[]): NewValues<AttachedFile> => ({
  ...(first ? valuesOfFile(first) : NO_FILE),
  [FURTHER_PHOTOS]: others,
});

/** How many of those that were taken together are stored. */
const STORED_COUNT = '$stored';

/** A new file takes photos one after the other, each for a file of its own; a stored one has room for one. */
async function pickFiles(
  form: Form<AttachedFile>,
  source: PhotoSource | undefined,
): Promise<FormPatch<AttachedFile> | undefined> {
  const isNew = form.mode === 'New';
  const picked = source ? await pickPhotoFiles(source, { multiple: isNew }) : [];
  if (!picked.length) return undefined;
  if (isNew && form.values.data)
    return { set: { [FURTHER_PHOTOS]: [...furtherPhotosIn(form.values), ...picked] } };
  return { set: isNew ? valuesForPhotos(picked) : valuesOfFile(picked[0]!) };
}

/** A new file begins with its photo. */
const pickFirstPhoto = async (form: Form<AttachedFile>): Promise<FormPatch<AttachedFile> | undefined> =>
  form.mode === 'New' && !contentOf(form) ? pickFiles(form, await askPhotoSource()) : undefined;

/** One of the photos that a new record gets: blurred ones needn't be stored to be got rid of. */
async function viewOrRemovePhoto(
  form: Form<AttachedFile>,
  at: number,
): Promise<FormPatch<AttachedFile> | undefined> {
  const { dosyaadi, datatipi, data } = form.values;
  const others = furtherPhotosIn(form.values);
  const photo = at ? others[at - 1]! : { name: dosyaadi ?? '', type: datatipi ?? '', base64: data ?? '' };
  const options = [
    ['view', 'Görüntüle'],
    ['remove', 'Çıkar'],
  ] as const;
  const step = await pickOption<'view' | 'remove'>({ title: photo.name, options });
  if (step === 'view') await attachments.open({ ...photo, content: photo.base64 });
  if (step !== 'remove') return undefined;
  return { set: at ? { [FURTHER_PHOTOS]: others.toSpliced(at - 1, 1) } : valuesForPhotos(others) };
}

/** What was said of the first photo holds for all that were taken with it. */
const saveNextPhoto: FormDefinition<AttachedFile>['afterSave'] = async (_, form, app) => {
  const stored = Number(form.values[STORED_COUNT] ?? 0) + 1;
  const left = furtherPhotosIn(form.values);
  if (left.length) {
    app.showMessage(`${translate._('Fotoğraf')} ${stored + 1} / ${stored + left.length}`, 'Info');
    return { ...valuesForPhotos(left), [STORED_COUNT]: stored };
  }
  if (stored > 1) app.showMessage(`${stored} ${translate._('fotoğraf eklendi.')}`, 'Success');
  return undefined;
};

/** A file's name, kind and content; the content is a photo, taken now or before. */
export const AttachedFileForm = defineForm<AttachedFile>({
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
      buttonField('dosyasec', 'Dosya Seç', 'ico_add_light'),
      buttonField('preview', 'Görüntüle', 'ico_preview_light', true),
    );
  },
  components: { bar: PhotoBar },
  describeUnfinished: values => {
    const { length } = furtherPhotosIn(values);
    return length ? `${length} ${translate._('fotoğraf gönderilmedi, yeniden ekleyin.')}` : undefined;
  },
  rules: [
    { on: 'press:basla', run: pickFirstPhoto },
    { on: 'press:dosyasec', run: async form => pickFiles(form, await askPhotoSource()) },
    { on: 'press:kamera', run: form => pickFiles(form, 'camera') },
    { on: 'press:foto', run: (form, _, { value }) => viewOrRemovePhoto(form, value) },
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
  afterSave: saveNextPhoto,
});
