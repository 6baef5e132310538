import { safeFileName } from '@/core/files';
import { hasKey } from '@/core/keys';
import { defineForm } from '@/framework/form/define';
import { field } from '@/framework/form/template';
import type { Form } from '@/framework/form/types';
import type { Io } from '@/framework/io';
import { attachment } from '@/ui/files/attachment';
import { choosePhotoFile } from '@/ui/photos/choosePhoto';

const button = (message: string, title: string, icon: string, views = false) =>
  field(`__private.${message}`, title, 'callbackwidget', { icon, callbackMessage: message, views });

/** What was picked last, or what is stored. */
const contentOf = ({ v, record }: Form): string | undefined => v.data ?? record.data;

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
  rules: [
    {
      on: 'press:dosyasec',
      async run() {
        const file = await choosePhotoFile();
        if (!file) return;
        return {
          set: {
            dosyaadi: safeFileName(file.name),
            datatipi: file.type,
            dosyaboyutu: String(Math.round((file.size / 1024) * 100) / 100),
            data: file.base64,
          },
        };
      },
    },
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
});
