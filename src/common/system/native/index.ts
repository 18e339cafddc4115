export { SystemInfoService, systemInfoService } from './service';
