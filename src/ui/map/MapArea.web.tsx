export { GridMap as MapArea } from './GridMap';
