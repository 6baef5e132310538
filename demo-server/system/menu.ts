import { screenNames } from '../client.ts';
import type { Row } from '../core.ts';

/** Section: icon, then "screen title" lines. Only screens that the client has are shown. */
const sections: Record<string, [string, string]> = {
  'Cari Hesaplar': [
    'ico_cari',
    'Scf1100 Cari Kartlar|Scf1200 Yetkili Kişiler|Scf1300Functional Cari Fişleri',
  ],
  Stok: ['ico_stok', 'Scf2100 Stok Kartları|Scf2190 Markalar'],
  Sistem: ['ico_sistem', 'Sis3100 Kullanıcılar|Sis4000 Takvim'],
};

export function menuOf(): Row[] {
  const names = screenNames();
  return Object.entries(sections)
    .map(([caption, [icon, lines]]) => ({
      caption,
      icon,
      submenu: lines
        .split('|')
        .map(line => [line.slice(0, line.indexOf(' ')), line.slice(line.indexOf(' ') + 1)])
        .filter(([screen]) => !names.size || names.has(screen))
        .map(([screen, title]) => ({
          caption: title,
          icon: '',
          prms: [
            screen,
            screen.toLowerCase().replace('functional', ''),
            screen.slice(0, 3).toLowerCase(),
            'View',
            'Normal',
            title,
            {},
          ],
        })),
    }))
    .filter(section => section.submenu.length);
}
