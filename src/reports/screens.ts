import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Rpr1300: () => import('./viewers/PdfScreen').then(m => m.PdfScreen),
  Rpr1301: () => import('./viewers/TextScreen').then(m => m.TextScreen),
  Rpr1302: () => import('./printers/BluetoothPrintScreen').then(m => m.BluetoothPrintScreen),
  Rpr1303: () => import('./mail/ReportMailScreen').then(m => m.ReportMailScreen),
  Rpr1304: () => import('./viewers/PrintFileScreen').then(m => m.PrintFileScreen),
  Rpr1305: () => import('./viewers/HtmlScreen').then(m => m.HtmlScreen),
  Rpr1306: () => import('./printers/NetworkPrintScreen').then(m => m.NetworkPrintScreen),
  Rpr2101: () => import('./parameters/reportForm').then(m => m.ReportForm),
  Rpr2101Filtreler: () => import('./parameters/lineForms').then(m => m.ReportFilterForm),
  Rpr2101Gruplama: () => import('./parameters/lineForms').then(m => m.ReportGroupingForm),
  Rpr2101Siralama: () => import('./parameters/lineForms').then(m => m.ReportSortingForm),
};
