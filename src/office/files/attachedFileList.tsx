import { safeFileName } from '@/core/files';
import { infoPanel } from '@/core/infoPanel';
import { hasKey } from '@/core/keys';
import type { AttachedFile, AttachedFileRow } from '@/core/records/system';
import { webservice } from '@/core/webservice';
import { defineList } from '@/framework/list/defineList';
import {
  designAction,
  newRecordAction,
  openMenuOnTap,
  recordForm,
  removeAction,
  viewAction,
} from '@/framework/list/standardActions';
import type { ListAction, ListContext, RequestPart } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { type Attachment, attachments } from '@/ui/files/attachments';
import type { IconName } from '@/utils/images/icons';
import { FileThumbnail } from './FileThumbnail';

/**
 * Fetches a file with its content. If that takes long, the user can cancel. Undefined then, and after telling him that
 * it has failed.
 */
async function fetchFile({ _key, dosyaadi, datatipi }: AttachedFileRow): Promise<Attachment | undefined> {
  const answer = await waitWithProgress(
    'Dosya Yükleniyor',
    webservice.call<AttachedFile>('sis_dosya_getir', { key: _key }),
  );
  if (!answer) return undefined;
  const content = answer.state === 'done' && answer.reply.result?.data;
  if (content) return { name: safeFileName(dosyaadi), type: datatipi, content };
  infoPanel.updatePanel('Hata oluştu', 'Error');
}

/** Returns a menu entry that fetches the row's file and gives it to `handleFile`, such as to save or share it. */
const fileAction = (
  key: string,
  text: string,
  icon: IconName,
  handleFile: (file: Attachment) => Promise<void>,
): ListAction<AttachedFileRow> => ({
  key,
  text,
  icon,
  async run(row) {
    const file = await fetchFile(row);
    if (file) await handleFile(file);
  },
});

/**
 * Returns the condition for files of the record for which the list was opened. {} if the opening screen has restricted
 * the list itself, or it was opened from the main menu: there it shows all files. A record without a key has none, so
 * nothing matches.
 */
function filesOfRecord({ screenParams: { parameters, requestPart } }: ListContext): RequestPart {
  const isOpeners = requestPart.filters?.some(([field, , value]) => field === '_key_list' && hasKey(value));
  if (isOpeners || !Object.hasOwn(Object(parameters), '_key_list')) return {};
  const { _key_list } = parameters;
  return hasKey(_key_list) ? { filters: [['_key_list', '=', _key_list]] } : { matchesNothing: true };
}

/** Files that are attached to a record, or to any if the list is opened from the menu. */
export const AttachedFileList = defineList<AttachedFileRow>({
  code: 'Sis5100',
  title: 'Dosya Listesi',
  method: 'sis_dosya_listele',
  rights: {
    list: 'gen.sis.sis5100',
    view: 'gen.sis.sis5100',
    add: 'gen.sis.sis5100.02',
    change: 'gen.sis.sis5100.02',
    remove: 'gen.sis.sis5100.04',
  },
  baseRequest: filesOfRecord,
  searchFields: ['dosyaadi', 'aciklama'],
  row: {
    nameField: 'dosyaadi',
    shownValues: ({ dosyaadi }) => ({ dosyaadi: safeFileName(dosyaadi) }),
    thumbnail: FileThumbnail,
    design: rowDesign(
      ['dosyaadi black 13 left 1', 'datatipi black 13 right 1'],
      ['"boyut "+dosyaboyutu+"KB" black 13 left 1 miktar', 'baglantilistesi black 13 right 1'],
      ['"Açıklama: "+aciklama black 13 left 3', 'yok'],
    ),
  },
  record: recordForm('Sis5101', 'Dosya Bilgileri', {
    parameters: (_, { screenParams }) => ({
      _key_list: screenParams.parameters?._key_list,
      m_kayittipi: screenParams.parameters?.m_kayittipi,
    }),
  }),
  tapAction: openMenuOnTap,
  // Files are only added for a record: without one nobody would find them again.
  addMenu: (_, { screenParams }) =>
    hasKey(screenParams.parameters?._key_list) ? [newRecordAction('ekle', 'Dosya Ekle', {})] : [],
  rowMenu: [
    viewAction,
    removeAction,
    fileAction('preview', 'Önizleme', 'eye', attachments.open),
    fileAction('kaydet', 'Dosya Kaydet', 'download', attachments.saveToDownloads),
    fileAction('paylas', 'Paylaş', 'share', attachments.share),
    designAction,
  ],
  remove: { method: 'sis_dosya_sil', entityName: 'Dosya' },
});
