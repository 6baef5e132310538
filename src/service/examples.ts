/*
 * Maps example names to ways of reaching a screen: a stored `shy_servisformu` row opened with
 * `mod: 'Modify'`, or steps from 'Shy1001', given as texts or a pattern.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

const storedForm = { row: 'shy_servisformu', props: (data: any) => ({ data, mod: 'Modify' }) };

export const examples: ScreenExamples = {
  Shy1001: storedForm,
  Shy1001Sorunlar: { from: 'Shy1001', steps: ['Bildirimler', 'YENİ EKLE'] },
  Shy1001YapilanIslemler: { from: 'Shy1001', steps: ['Yapılan İşlemler', 'YENİ EKLE'] },
  Shy1001AlinanHizmetler: { from: 'Shy1001', steps: ['Alınan Hizmetler', 'YENİ EKLE'] },
  Shy1001MalzemeHizmet: { from: 'Shy1001', steps: ['Malzeme ve Hizmetler', /^1\. /] },
};
