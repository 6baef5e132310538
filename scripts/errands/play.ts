// This import has to be the first: it replaces modules that the others load.
import './app';
import './documents';
import './service';
import './warehouse';
import './lists';

export { playPart } from './app';
