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
import type { IconName } from '@/utils/images/icons';
import { FURTHER_PHOTOS, furtherPhotosIn, PhotoBar } from './PhotoBar';

/**
 * Returns a field that is a button. Pressing it runs the rules for 'press:' and `key`. `worksInViewMode`: also while
 * the file can't be changed.
 */
const buttonField = (key: string, title: string, icon: IconName, worksInViewMode = false) =>
  field(`__private.${key}`, title, 'callbackwidget', { icon, callbackMessage: key, views: worksInViewMode });

/** Returns the file's content in base64: what was picked last, else what is stored. Undefined if there is neither. */
const contentOf = ({ values, record }: Form<AttachedFile>): string | undefined =>
  values.data ?? record.data ?? undefined;

/**
 * Returns the form's values for a picked file: name, kind, content and size. The size is in kilobytes with two
 * decimals, the name without characters that file systems refuse.
 */
const valuesOfFile = (file: PickedFile): NewValues<AttachedFile> => ({
  dosyaadi: safeFileName(file.name),
  datatipi: file.type,
  dosyaboyutu: String(Math.round((file.size / 1024) * 100) / 100),
  data: file.base64,
});

/** The same values, empty. */
const NO_FILE: NewValues<AttachedFile> = {
  dosyaadi: null,
  datatipi: null,
  dosyaboyutu: null,
  data: undefined,
};

/**
 * Returns the form's values for several photos: the first fills the fields, the others wait in `FURTHER_PHOTOS`.
 * Without any photo the fields are emptied.
 */
const valuesForPhotos = ([first, ...others]: readonly PickedFile[]): NewValues<AttachedFile> => ({
  ...(first ? valuesOfFile(first) : NO_FILE),
  [FURTHER_PHOTOS]: others,
});

/** Name of the form's value that counts how many of the photos are stored. */
const STORED_COUNT = '$stored';

/**
 * Lets the user take a photo or choose some from the library, whichever `source` says, and returns the changed form
 * values. A new file can get several photos: the first fills the fields unless they are filled, the others wait. A
 * stored file gets one, in place of its own.
 */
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

/** Asks the user for the photo of a new file. Asks nothing for a stored one, or one that has its photo. */
const pickFirstPhoto = async (form: Form<AttachedFile>): Promise<FormPatch<AttachedFile> | undefined> =>
  form.mode === 'New' && !contentOf(form) ? pickFiles(form, await askPhotoSource()) : undefined;

/**
 * Asks the user what to do with one of the photos of a new file: shows it, or returns the form's values without it,
 * with no further question. `index`: among all photos; 0 is the one in the fields.
 */
async function viewOrRemovePhoto(
  form: Form<AttachedFile>,
  index: number,
): Promise<FormPatch<AttachedFile> | undefined> {
  const { dosyaadi, datatipi, data } = form.values;
  const others = furtherPhotosIn(form.values);
  const photo = index
    ? others[index - 1]!
    : { name: dosyaadi ?? '', type: datatipi ?? '', base64: data ?? '' };
  const options = [
    ['view', 'Görüntüle'],
    ['remove', 'Çıkar'],
  ] as const;
  const step = await pickOption<'view' | 'remove'>({ title: photo.name, options });
  if (step === 'view') await attachments.open({ ...photo, content: photo.base64 });
  if (step !== 'remove') return undefined;
  return { set: index ? { [FURTHER_PHOTOS]: others.toSpliced(index - 1, 1) } : valuesForPhotos(others) };
}

/**
 * After a save, returns the values of the next waiting photo, which the form then saves as a file of its own with the
 * same description. Shows how far it is, and at the end how many were added. Undefined if no photo is left.
 */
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

/** The form of an attached file: name, description and content. Several photos can be taken one after the other. */
export const AttachedFileForm = defineForm<AttachedFile>({
  code: 'Sis5101',
  leadingFields: ['dosyaadi'],
  title: 'Dosya Bilgileri',
  template: ['sis5101', 'SHS'],
  api: 'sis_dosya',
  // A new file has no name yet.
  convertRecord: (file: Partial<AttachedFile>) => ({
    ...file,
    ...(file.dosyaadi && { dosyaadi: safeFileName(file.dosyaadi) }),
  }),
  listProps: ({ screenParams: { _key_list, m_kayittipi } }) =>
    hasKey(_key_list) ? { parameters: { _key_list, m_kayittipi } } : undefined,
  adaptPages: ([first]) => {
    for (const one of first?.alanlar ?? [])
      if (one.fieldname.endsWith('.datatipi')) one.autoCapitalize = 'none';
    first?.alanlar.push(
      buttonField('dosyasec', 'Dosya Seç', 'add'),
      buttonField('preview', 'Görüntüle', 'eye', true),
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
