/*
 * Gives sample data for the chat screens: which one opens from which, which row it gets, and what
 * text it then shows.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

const person = (row: any) => ({ channelInfo: row });

export const examples: ScreenExamples = {
  Sis5500: { shows: 'Mağaza' },
  Sis5501: { from: 'Sis5500', steps: [/Mağaza/], shows: 'Sayım cuma günü.' },
  Sis5500Detay: { row: 'sis_kullanici', props: person, shows: 'demo' },
  Sis5500GrupDetay: { row: 'sis_chat_grup', props: person, shows: 'Mağaza - Özel Grup' },
  NuvSideMenu: { shows: 'Durumu Düzenle' },
};
