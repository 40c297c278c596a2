// Editors and queries of a task. Parameters are named by an id; the integer ones are served by a table.
//
// A task whose creation ran out of memory halfway (dimension 0) takes no edits and answers no queries.
#include <cstring>

#include "fit/task/task.hpp"

namespace fit {
namespace {

// Where a parameter lives in the task, which values it takes, and the status that refuses the
// others. The pointer to member lets the editor and the query share one table.
struct Integer {
  std::int64_t DFTask::*field;
  bool (*takes)(std::int64_t value);
  std::int32_t refusal;
};

constexpr std::int64_t firstInteger = DFParamNx, lastInteger = DFParamUserFlag;
// The rows must stand in the order of the ids, because id - firstInteger is the index: a row out
// of place would edit another field under the wrong check.
constexpr Integer integers[] = {
    {&DFTask::nx, [](std::int64_t v) { return v >= 2; }, DFStatusBadNx},
    {&DFTask::x_hint, isPartitionHint, DFStatusBadPartitionHint},
    {&DFTask::ny, [](std::int64_t v) { return v >= 1; }, DFStatusBadNy},
    {&DFTask::y_hint, isStorageHint, DFStatusBadValuesHint},
    {&DFTask::order, [](std::int64_t v) { return v >= 0; }, DFStatusBadOrder},
    {&DFTask::type, isPolynomial, DFStatusBadType},
    {&DFTask::ic_type, [](std::int64_t v) { return (v >= 0 && v <= 2) || (v & DFInternalKnots); },
     DFStatusBadInternalCondType},
    {&DFTask::bc_type, [](std::int64_t v) { return v >= 0; }, DFStatusBadBoundaryCondType},
    {&DFTask::coeff_hint, isStorageHint, DFStatusBadCoeffsHint},
    {&DFTask::user_flag, [](std::int64_t v) { return v == 0 || v == 1; }, DFStatusBadUserFlag},
};
// Catches a row too many or too few, but not two that have changed places.
static_assert(std::size(integers) == lastInteger - firstInteger + 1);

// Each group of arguments is stored as soon as it passes, so a later refusal leaves the earlier
// groups changed: when `bc` is missing, order and type are already set.
std::int32_t editSpline(DFTask* task, std::int64_t order, std::int64_t type, std::int64_t bc_type,
                        const void* bc, std::int64_t ic_type, const void* ic, void* coeffs,
                        std::int64_t coeff_hint) {
  if (!task) return DFStatusNoTask;
  if (order < 0) return DFStatusBadOrder;
  if (type < 0) return DFStatusBadType;
  task->order = order;
  task->type = type;

  // These kinds need no values, so `bc` may be null with them. One that is given all the same is
  // stored.
  const bool plain = bc_type == 0 || bc_type == DFBoundaryNotAKnot || bc_type == DFBoundaryFreeEnd ||
                     bc_type == DFBoundaryPeriodic;
  if (!plain && !bc) return DFStatusNoBoundaryCond;
  task->bc_type = bc_type;
  // The task keeps the caller's pointer and no copy, so the array must outlive its use by the
  // task. The cast is there because the field is a plain void pointer.
  task->bc = const_cast<void*>(bc);

  // Stricter than for the boundary: the type and the array must come together or not at all.
  if (ic_type != 0 && !ic) return DFStatusNoInternalCond;
  if (ic_type == 0 && ic) return DFStatusBadInternalCondType;
  task->ic_type = ic_type;
  task->ic = const_cast<void*>(ic);

  // Null leaves the coefficients where they are and changes only their hint. Otherwise the hint is
  // stored last, so a failure to place them keeps the old one.
  if (coeffs) {
    if (task->ny == 0) return DFStatusBadNy;
    if (placeCoefficients(*task, coeffs, coeff_hint) != DFStatusOk) return DFStatusNoMemory;
  }
  task->coeff_hint = coeff_hint;
  return DFStatusOk;
}

std::int32_t editPointer(DFTask* task, std::int64_t id, void* value) {
  if (!task) return DFStatusNoTask;
  // The status does not tell the caller that nothing was stored.
  if (task->dimension != 1) return DFStatusOk;
  switch (id) {
    case DFParamPartition:
      if (!value) return DFStatusNoPartition;
      task->x = value;
      // The table was computed from the old breakpoints and would send sites to the wrong cells of
      // the new ones. Setting the partition hint to non-uniform with iEditVal calls makeBuckets
      // again.
      task->buckets.drop();
      return DFStatusOk;
    case DFParamValues:
      return value ? placeValues(*task, value) : DFStatusNoValues;
    case DFParamInternalCond:
      if (!value) return DFStatusNoInternalCond;
      task->ic = value;
      return DFStatusOk;
    case DFParamBoundaryCond:
      if (!value) return DFStatusNoBoundaryCond;
      task->bc = value;
      return DFStatusOk;
    case DFParamCoeffs:
      if (!value) return DFStatusNoCoeffs;
      return task->ny == 0 ? DFStatusBadNy : placeCoefficients(*task, value, task->coeff_hint);
    default:
      return DFStatusBadParam;
  }
}

// The slots of a parameter that has one for each function, and the status of a missing array.
struct PerFunction {
  Slots* slots = nullptr;
  // Stays so for an id that has no slots, so callers can return `missing` both for an unknown id
  // and for an absent array.
  std::int32_t missing = DFStatusBadParam;
};
PerFunction perFunction(DFTask& task, std::int64_t id) {
  if (id == DFParamValues) return {&task.y, DFStatusNoValues};
  if (id == DFParamCoeffs) return {&task.coeffs, DFStatusNoCoeffs};
  return {};
}

// Replaces the array of one function. It cannot give the first one: while there are no slots, the
// answer is the same as for a null value, and editPointer has to come before.
std::int32_t editSlot(DFTask* task, std::int64_t id, std::int64_t index, void* value) {
  if (!task) return DFStatusNoTask;
  if (task->dimension != 1) return DFStatusOk;
  const auto [slots, missing] = perFunction(*task, id);
  if (!slots) return DFStatusBadParam;
  if (id == DFParamValues && task->y_hint == DFStorageColumns) return DFStatusBadValuesHint;
  if (index < 0 || index >= task->ny) return DFStatusBadIndex;
  if (!value || slots->count() == 0) return missing;
  if (!slots->holds(index)) return DFStatusBadIndex;  // ny grew since the array was given
  slots->set(index, value);
  return DFStatusOk;
}

// `*value` is written only on success. A null found in the task is a success too: after editSpline
// with ic_type 0 the internal condition is null and is handed out with DFStatusOk.
template <class T>
std::int32_t queryPointer(DFTask* task, std::int64_t id, T** value) {
  if (!task) return DFStatusNoTask;
  if (!value) return DFStatusNoOutput;
  if (task->dimension != 1) return DFStatusOk;
  void* found;
  switch (id) {
    case DFParamPartition:
      found = task->x;
      break;
    case DFParamInternalCond:
      found = task->ic;
      break;
    case DFParamBoundaryCond:
      found = task->bc;
      break;
    default:
      const auto [slots, missing] = perFunction(*task, id);
      if (!slots || slots->count() == 0) return missing;
      // For values and coefficients the answer is the pointer in the first slot; querySlot reaches
      // the others.
      found = (*slots)[0];
  }
  *value = static_cast<T*>(found);
  return DFStatusOk;
}

template <class T>
std::int32_t querySlot(DFTask* task, std::int64_t id, std::int64_t index, T** value) {
  if (!task) return DFStatusNoTask;
  if (!value) return DFStatusNoOutput;
  if (index < 0 || index >= task->ny) return DFStatusBadIndex;
  if (task->dimension != 1) return DFStatusOk;
  const auto [slots, missing] = perFunction(*task, id);
  if (!slots) return DFStatusBadParam;
  // Only the values are refused by their storage hint; coefficients pass whatever coeff_hint says.
  if (id == DFParamValues && task->y_hint == DFStorageColumns) return DFStatusBadValuesHint;
  if (slots->count() == 0) return missing;
  if (!slots->holds(index)) return DFStatusBadIndex;
  *value = static_cast<T*>((*slots)[index]);
  return DFStatusOk;
}

}  // namespace
}  // namespace fit

using namespace fit;

std::int32_t zyn_df_kernel_dEditPPSpline1D(DFTask* task, std::int64_t order, std::int64_t type,
                                           std::int64_t bc_type, const double* bc, std::int64_t ic_type,
                                           const double* ic, double* coeffs, std::int64_t coeff_hint) {
  return editSpline(task, order, type, bc_type, bc, ic_type, ic, coeffs, coeff_hint);
}
std::int32_t zyn_df_kernel_sEditPPSpline1D(DFTask* task, std::int64_t order, std::int64_t type,
                                           std::int64_t bc_type, const float* bc, std::int64_t ic_type,
                                           const float* ic, float* coeffs, std::int64_t coeff_hint) {
  return editSpline(task, order, type, bc_type, bc, ic_type, ic, coeffs, coeff_hint);
}

// Both types share editPointer, since the task holds void pointers. planSearch casts the partition
// back to the type of its own call, so the name used here has to agree with that.
std::int32_t zyn_df_kernel_dEditPtr(DFTask* task, std::int64_t id, double* value) {
  return editPointer(task, id, value);
}
std::int32_t zyn_df_kernel_sEditPtr(DFTask* task, std::int64_t id, float* value) {
  return editPointer(task, id, value);
}
std::int32_t zyn_df_kernel_dEditIdxPtr(DFTask* task, std::int64_t id, std::int64_t index, double* value) {
  return editSlot(task, id, index, value);
}
std::int32_t zyn_df_kernel_sEditIdxPtr(DFTask* task, std::int64_t id, std::int64_t index, float* value) {
  return editSlot(task, id, index, value);
}

std::int32_t zyn_df_kernel_dQueryPtr(DFTask* task, std::int64_t id, double** value) {
  return queryPointer(task, id, value);
}
std::int32_t zyn_df_kernel_sQueryPtr(DFTask* task, std::int64_t id, float** value) {
  return queryPointer(task, id, value);
}
std::int32_t zyn_df_kernel_dQueryIdxPtr(DFTask* task, std::int64_t id, std::int64_t index, double** value) {
  return querySlot(task, id, index, value);
}
std::int32_t zyn_df_kernel_sQueryIdxPtr(DFTask* task, std::int64_t id, std::int64_t index, float** value) {
  return querySlot(task, id, index, value);
}

std::int32_t zyn_df_kernel_iEditVal(DFTask* task, std::int64_t id, std::int64_t value) {
  if (!task) return DFStatusNoTask;
  if (task->dimension != 1) return DFStatusOk;
  if (id < firstInteger || id > lastInteger) return DFStatusBadParam;
  const Integer& parameter = integers[id - firstInteger];
  if (!parameter.takes(value)) return parameter.refusal;
  // Only the number changes, and no array is placed anew: raising ny from 2 to 3 adds no third
  // slot, which is why the slot functions ask holds(index) besides comparing with ny.
  task->*parameter.field = value;
  // The buckets hold breakpoint numbers that were counted for the old nx.
  if (id == DFParamNx) task->buckets.drop();
  // The hint is already stored when makeBuckets runs, and stays so if that returns a failure.
  return id == DFParamPartitionHint && value == DFPartitionNonUniform ? makeBuckets(*task) : DFStatusOk;
}

std::int32_t zyn_df_kernel_iQueryVal(DFTask* task, std::int64_t id, void* value) {
  if (!task) return DFStatusNoTask;
  if (!value) return DFStatusNoOutput;
  if (task->dimension != 1) return DFStatusOk;
  if (id < firstInteger || id > lastInteger) return DFStatusBadParam;
  const std::int64_t found = task->*integers[id - firstInteger].field;
  // With 4 bytes the caller's integer gets the low half on little-endian x86: 5 is stored as 5, 0,
  // 0, 0 and four more zeros, so the first four bytes are still 5. Copying bytes also asks no
  // alignment of `value`.
  std::memcpy(value, &found, task->int_width ? 8 : 4);  // the lower half comes first
  return DFStatusOk;
}
