/*
 * Finds a module by its activity type and instance id, and answers in the same form as a lookup by
 * module id.
 */
import { getModuleFor } from '../kit/access';
import { getActivityType, getModuleId } from '../kit/activities';
import { invalidParameter } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { describeModuleInfo, moduleInfoAnswer } from '../kit/module-info';
import { int, text } from '../kit/types';

export default defineFunction({
    parameters: { module: text(/[a-z0-9]+/), instance: int() },
    answer: moduleInfoAnswer,
    run({ module, instance }, call) {
        const type = getActivityType(module);

        // An unknown type has to stop here, because the next step uses the type's name to turn the
        // instance id into a module id.
        if (!type) {
            throw invalidParameter(`module => ${module} is no type of activity`);
        }

        return describeModuleInfo(call, getModuleFor(call.site, call.user, getModuleId(type.name, instance)));
    },
});
