import { connectSteps } from '@/business/setup/steps';
import { LocalLoadManager } from '@/common/localLoadManager';
import { ApmSwitchMatch, doubleCloud } from '@/common/network';
import sessionBase from '@/common/network/intercept';
import { customProtocol } from '@/service/localServer';

/** The road of the pages' requests: what leads them elsewhere, and what is served from disk. */
export function connectRequests(): void {
  const modules = LocalLoadManager.getInstance();
  connectSteps({
    registerSchemes: customProtocol,
    registerModuleScheme: () => modules._initProtocol(),
    interceptRequests() {
      sessionBase.getDefaultIP();
      sessionBase.initIntercept();
    },
    loadCloudRules: async () => void (await doubleCloud.initLocalRules()),
    getAllRules: () => doubleCloud.getAllRules(),
    readOfflineResourceSwitch: async () => void (await ApmSwitchMatch.getOfflineResourceConfig()),
    readGlobalConfiguration: () => ApmSwitchMatch.handleGetGlobalConfig(),
    startModulePackages: () => void modules.init(),
  });
}
