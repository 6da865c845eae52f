/*
 * Resolves a course module id through getModuleFor with the calling user and answers with the
 * shared description of that module.
 */
import { getModuleFor } from '../kit/access';
import { defineFunction } from '../kit/function';
import { describeModuleInfo, moduleInfoAnswer } from '../kit/module-info';
import { int } from '../kit/types';

export default defineFunction({
    parameters: { cmid: int() },
    answer: moduleInfoAnswer,
    run: ({ cmid }, call) => describeModuleInfo(call, getModuleFor(call.site, call.user, cmid)),
});
