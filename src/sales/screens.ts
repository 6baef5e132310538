import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Scf2500: () => import('./offers/Scf2500').then(m => m.Scf2500),
  Scf2500Functional: () => import('./offers/Scf2500').then(m => m.Scf2500.functional),
  Scf2610: () => import('./definitions/definitions').then(m => m.Scf2610),
  Scf2650: () => import('./definitions/definitions').then(m => m.Scf2650),
  Scf2670: () => import('./definitions/definitions').then(m => m.Scf2670),
  Scf2800: () => import('./services/Scf2800').then(m => m.Scf2800),
  Scf2801: () => import('./services/Scf2801').then(m => m.Scf2801),
  Scf2801Birimler: () => import('./services/Scf2801').then(m => m.Scf2801Birimler),
  Scf2810: () => import('./services/Scf2810').then(m => m.Scf2810),
  Scf2820: () => import('./definitions/definitions').then(m => m.Scf2820),
  Scf2840: () => import('./definitions/definitions').then(m => m.Scf2840),
  Scf4000: () => import('./definitions/definitions').then(m => m.Scf4000),
  Scf4100: () => import('./definitions/definitions').then(m => m.Scf4100),
  Scf6000: () => import('./people/Scf6000').then(m => m.Scf6000),
};
