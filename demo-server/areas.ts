import { accounts } from './accounts/index.ts';
import type { Area } from './core.ts';
import { documents } from './documents/index.ts';
import { money } from './money/index.ts';
import { calendar } from './office/calendar.ts';
import { chat } from './office/chat.ts';
import { files } from './office/files.ts';
import { minor } from './office/minor.ts';
import { stock } from './stock/index.ts';
import { system } from './system/index.ts';

/** In the order of their rows: what an area refers to stands above it. */
export const areas: Area[] = [system, accounts, stock, money, documents, calendar, chat, files, minor];
