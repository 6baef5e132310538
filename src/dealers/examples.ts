/*
 * Maps screen names to example props and, under `shows`, a text belonging to each screen. The log
 * and status examples share one member with just code and address.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

const member = { uyekodu: 'uye001', sunucuadresi: '10.20.0.10' };

export const examples: ScreenExamples = {
  Nuv0100: { shows: 'Üye Yönetimi' },
  Nuv0100Log: {
    props: {
      title: 'Sunucu Kayıtları',
      uye: member,
      wsName: 'nuv_sunucu_kayitlari_getir',
      prefix: '200 LOG 000 ',
    },
    shows: 'Yedek alındı',
  },
  Nuv0100SunucuDurumu: { props: { title: 'Sunucu Durumu', uye: member }, shows: 'Çalışma Süresi' },
  Nuv1001: { shows: 'Firma Ünvan' },
};
