import type { ScreenExamples } from '@/core/screenRegistry';

const free = /Masa 5, Boş/;
const taken = /Masa 7, ₺/;

export const examples: ScreenExamples = {
  Rst1000: { shows: 'Salon' },
  Rst1000KuryeIslem: { shows: 'Tutar' },
  Rst1000TopluKuryeAta: { from: 'Rst1000KuryeIslem', steps: ['İşlemler', 'Barkod'] },
  Rst1000MasaDetay: { from: 'Rst1000', steps: [free], shows: 'TOPLAM' },
  Rst1000SiparisNotu: {
    from: 'Rst1000',
    steps: [free, 'Mutfak', 'Izgaralar', /^Adana Kebap/, /1 X Adana Kebap/, 'Not / Çeşni'],
  },
  Rst1000MasaIslem: { from: 'Rst1000', steps: [taken], shows: 'Karışık Izgara' },
  Rst1000MasaBilgi: { from: 'Rst1000', steps: [taken, 'Masa Bilgi'] },
  Rst1000Tahsilat: { from: 'Rst1000', steps: [taken, 'Tahsilat'], shows: 'KREDİ KARTI' },
};
